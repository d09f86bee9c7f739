/**
 * Names the key with which a page shows that the host let it in: in the page's own storage, which unlike cookies is
 * separate for each port, and as a header of requests. A WebSocket, which has no headers, gives it as its protocol.
 */
export const pageKeyName = "lumora-key";
