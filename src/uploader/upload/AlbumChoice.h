// Where the user wants the photos to go.
#pragma once

#include "uploader/service/IFacebookAPI.h"

struct AlbumChoice {
  bool createAlbum = false;
  FacebookAlbum known;  // the one in the list; it is remembered also when a new one is made
  FacebookAlbum fresh;  // what a new one is to be

  const FacebookAlbum& GetTarget() const { return createAlbum ? fresh : known; }
};
