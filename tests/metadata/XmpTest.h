// For tests that read and write XMP.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "metadata/xmp/DngXmpSdk.h"

// Runs the toolkit as the module's start does.
class XmpTest : public testing::Test {
 protected:
  // GoogleTest builds a fixture object for each test, so each test starts the toolkit and ends it
  // again, and no test sees what another registered.
  XmpTest() {
    // The empty second entry ends the list, because InitializeSDK gets a bare pointer and no
    // count.
    const dng_xmp_namespace namespaces[] = {{kHostNamespace, "fennow"}, {}};
    dng_xmp_sdk::InitializeSDK(namespaces);
  }
  ~XmpTest() override { dng_xmp_sdk::TerminateSDK(); }

  // The properties go in as raw XML, so callers escape their own text and can use only the
  // prefixes declared here.
  static std::string Packet(const std::string& properties) {
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF )"
           R"(xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#"><rdf:Description rdf:about="" )"
           R"(xmlns:dc="http://purl.org/dc/elements/1.1/" xmlns:xmp="http://ns.adobe.com/xap/1.0/" )"
           R"(xmlns:photoshop="http://ns.adobe.com/photoshop/1.0/" xmlns:tiff="http://ns.adobe.com/tiff/1.0/" )"
           R"(xmlns:exif="http://ns.adobe.com/exif/1.0/" )"
           R"(xmlns:Iptc4xmpCore="http://iptc.org/std/Iptc4xmpCore/1.0/xmlns/" )"
           R"(xmlns:fennow="http://fennow.example/iptc/1.0/">)" +
           properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
  }
};
