/**
 * Why a medium can't be played, by a name that callers can tell apart:
 * - `unreachable`, `certificate`, `timeout`, `too_many_redirects`: the origin could not be asked
 * - `http_<status>`: the origin refused
 * - `gone`: a file of this device that isn't there any more
 * - `forbidden`: a file of this device that the application may not open
 * - `not_media`: something else stands there, such as a web page
 * - `damaged`: a medium, but one that can't be read (to the end)
 * - `changed`: the file has another length than when playback began
 * - `unsupported`: a medium without anything that could be played here
 * - `converter`: the converting process failed twice, or took too long
 * - `released`: the source has been given up meanwhile
 */
export type MediaFaultCode =
  | "unreachable"
  | "certificate"
  | "timeout"
  | "too_many_redirects"
  | `http_${number}`
  | "gone"
  | "forbidden"
  | "not_media"
  | "damaged"
  | "changed"
  | "unsupported"
  | "converter"
  | "released";
