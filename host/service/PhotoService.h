// A photo service on this machine that stands in for the real one: the sign-in pages and the calls of the
// uploader over HTTPS, with a certificate of its own. Only programs on this machine reach it.
#pragma once

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <vector>

#include "host/service/Answers.h"
#include "host/service/Faults.h"
#include "host/service/PhotoStore.h"
#include "host/service/Request.h"

class CTlsServer;
class CTlsConnection;

class PhotoService {
 public:
  // Keeps albums, photos and its certificate in this folder.
  explicit PhotoService(std::string folder);
  ~PhotoService();

  // Port 0 takes a free one. Throws when the port is taken.
  void Start(int port = 0);
  // Breaks off what goes on. From now on connections are refused, until it starts again.
  void Stop();

  int GetPort() const { return m_nPort; }
  std::string GetHost() const;                         // "localhost:PORT", for both the calls and the pages
  std::string GetCertificateFile() const;              // PEM, to be trusted for "localhost"
  std::string GetToken() const { return m_strToken; }  // what a user gets who signs in

  // The requests until now in the order of their arrival, those that go on included.
  std::vector<ServiceRequest> GetRequests() const;
  // Those that have ended, and forgets them.
  std::vector<ServiceRequest> TakeRequests();

  std::vector<ServiceAlbum> GetAlbums() const { return m_store.GetAlbums(); }
  std::string AddAlbum(ServiceAlbum album) { return m_store.AddAlbum(std::move(album)); }

  // Else what photos are made of is forgotten once they are stored: there may be thousands of them.
  void KeepBodies() { m_bKeepsBodies = true; }
  void SetSignIn(SignIn signIn) { m_signIn = signIn; }
  // In place of those set before; the first that fits a request counts.
  void SetFaults(std::vector<ServiceFault> faults, const RandomFaults& random = {});
  // How often one of them has come up.
  int CountFaults() const;

 private:
  void Accept();
  void Visit(int socket);
  void Serve(CTlsConnection& connection);
  // The answer; none when the connection is to be broken.
  std::optional<ServiceReply> Handle(CTlsConnection& connection, const ServiceRequest& parsed,
                                     std::string_view first);
  // True when the service stops meanwhile.
  bool Wait(std::chrono::milliseconds time);

  std::string m_strFolder, m_strToken;
  CPhotoStore m_store;
  std::unique_ptr<CTlsServer> m_tls;
  std::atomic<SignIn> m_signIn = SignIn::Ask;
  std::atomic<bool> m_bKeepsBodies = false;
  int m_nPort = 0, m_listener = -1;
  std::thread m_thread;

  mutable std::mutex m_lock;  // for all below
  std::condition_variable m_stopped;
  bool m_bStopping = false;
  std::set<int> m_sockets;  // of the visits that go on
  std::vector<std::shared_ptr<ServiceRequest>> m_requests;
  FaultPlan m_faults;
};
