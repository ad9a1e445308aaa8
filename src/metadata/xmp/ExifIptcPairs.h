// Five facts stand in Exif and in IPTC as well: what a picture shows, its rights and its maker, and when it
// was taken and digitised. These bring the two sides of a pair into agreement.
#pragma once

#include "metadata/ItemChain.h"
#include "metadata/MetadataItems.h"

class dng_xmp_sdk;
struct ExifIptcPair;

// All answer whether something changed. With `toExif` the IPTC side is copied, else the Exif side; one that
// has been emptied empties the other. Where one side is missing, it is made from the other and belongs to the
// caller.
int SyncExifIptcText(int toExif, ExifMetadataItem*& text, IptcMetadataItem*& dataset,
                     const ExifIptcPair& pair);
// `subSec` may be null.
int SyncExifIptcDateTime(int toExif, ExifMetadataItem*& date, ExifMetadataItem* subSec,
                         IptcMetadataItem*& iptcDate, IptcMetadataItem*& iptcTime, const ExifIptcPair& pair);

// For two whole sets. IPTC holds unless its precedence, as an exchange list tells it, is 0 or -1. A blank
// side takes what the other says.
void SyncExifIptcPairs(ExifMetadata& exif, IptcMetadata& iptc, int precedence);

// Brings a dataset, with its time if it is a date, into the chain.
void IptcItemToExif(const ExifIptcPair& pair, IptcMetadataItem* dataset, IptcMetadataItem* time,
                    ItemChain<ExifMetadataItem>& exif, bool createMissing);
// Updates those entries whose dataset has no value in XMP.
void IptcChainToExifWhereXmpLacks(const ItemChain<IptcMetadataItem>& iptc, const dng_xmp_sdk& xmp,
                                  ItemChain<ExifMetadataItem>& exif);
