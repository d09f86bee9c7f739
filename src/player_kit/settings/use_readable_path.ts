import { useEffect, useState } from "preact/hooks";
import { readableStoragePath } from "./download_directory.ts";

/** A folder as the user knows it; empty until that is known. */
export function useReadablePath(path: string): string {
  const [readable, setReadable] = useState("");
  useEffect(() => {
    let isCurrent = true;
    void readableStoragePath(path).then((text) => isCurrent && setReadable(text));
    return () => {
      isCurrent = false;
    };
  }, [path]);
  return path.startsWith("content://") ? readable : path;
}
