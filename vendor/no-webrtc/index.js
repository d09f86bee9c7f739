/** The torrent library asks this class whether WebRTC is there; it is not. */
export default class Peer {
  static WEBRTC_SUPPORT = false;
}
