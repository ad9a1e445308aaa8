// The photo service's requests over the network.
#pragma once

#include "uploader/service/GraphTransport.h"
#include "uploader/service/IFacebookAPI.h"
#include "uploader/service/QueryString.h"

class FacebookAPI : public IFacebookAPI {
 public:
  // The session may be null; every request then fails.
  explicit FacebookAPI(HINTERNET session) : m_session(session) {}

  int Reserved1() override { return 0; }
  int Reserved2() override { return 0; }
  int GetUserInfo(std::u16string token, FacebookUser* user) override;
  int CreateAlbum(std::u16string token, FacebookAlbum* album) override;
  int GetAlbums(std::u16string user, std::u16string token, std::vector<FacebookAlbum>* albums) override;
  int GetAlbum(std::u16string token, FacebookAlbum* album) override;
  int UploadPhoto(std::u16string token, std::u16string album, std::u16string file, std::u16string message,
                  IFacebookUploadCallback* callback) override;
  int GetLastErrorMessage(std::u16string* message) override;
  void SetCancel(bool cancel) override { m_session.SetCancel(cancel); }

  // The path ends in "?".
  int HttpGet(const std::u16string& path, const RequestParameters& parameters, std::string& reply);
  // 1 for a reply without complaint. One is remembered.
  int ParseError(const std::string& reply);

 private:
  class Transfer;
  int Judge(int status, const std::string& reply);

  int m_nLastErrorCode = 0, m_nLastErrorSubcode = 0;
  std::u16string m_strLastErrorType, m_strLastErrorMessage;
  GraphSession m_session;
};

// As the service calls it; friends for what it doesn't know.
std::u16string PrivacyToString(int privacy);
