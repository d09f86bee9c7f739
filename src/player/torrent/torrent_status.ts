export * from "../../shared/torrent_status.ts";
