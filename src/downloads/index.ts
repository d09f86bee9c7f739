export { confirmDownloadNetworkUse } from "./network_notice.tsx";
