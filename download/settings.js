// Settings of the download page. Empty means: the host that the page itself is on.
window.downloadSettings = {
  // Address of the download storage, such as "https://files.example.com"; the installers lie there under /downloads/.
  downloadHost: '',
  // The host that people know as the official one, such as "im.example.com".
  officialWebHost: '',
};
