export type * from "../../src/shared/media_service/media_info.ts";
