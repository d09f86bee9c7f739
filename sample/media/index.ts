export { clipById, clipsOf, guardedReferer, type MediaClip, mediaCatalogue } from "./catalogue.ts";
export { type Edition, editionOf } from "./edition.ts";
export { expiringAddress } from "./faults.ts";
export { type MediaRoutes, mediaRoutes } from "./routes.ts";
export { readTimeMarks, timeMarks } from "./time_marks.ts";
