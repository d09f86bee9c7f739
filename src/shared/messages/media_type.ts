/*
 * Derives both the wire enumeration and its type from one list.
 */
import { enumeration, type ValueOf } from "../wire/index.ts";

export const mediaTypes = ["movie", "tv", "episode"] as const;
export const MediaType = enumeration("MediaType", mediaTypes);
export type MediaType = ValueOf<typeof MediaType>;
