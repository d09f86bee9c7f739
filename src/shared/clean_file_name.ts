/** What no file system takes in a name becomes a space, and several spaces become one. */
export function cleanFileName(text: string): string {
  return (
    text
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
      .replace(/[\\/:*?"<>|\u0000-\u001f]/g, " ")
      .replace(/\s+/g, " ")
      .trim()
  );
}

/** Windows keeps some names for devices, whatever their extension: "CON.srt" becomes "CON_.srt". */
export function withoutDeviceName(name: string): string {
  return name.replace(/^(con|prn|aux|nul|conin\$|conout\$|(com|lpt)[\d¹²³])(?= *(\.|$))/i, "$1_");
}
