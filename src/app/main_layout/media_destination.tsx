import { DownloadsPage } from "../../downloads/screens/downloads_page.tsx";

export function MediaDestination() {
  return <DownloadsPage />;
}
