/** Marks of other scripts make other letters: "й" is no "и". */
export function withoutDiacritics(text: string): string {
  return text
    .normalize("NFD")
    .replace(/(?<=\p{Script=Latin}[\u0300-\u036f]*)[\u0300-\u036f]/gu, "")
    .normalize("NFC");
}
