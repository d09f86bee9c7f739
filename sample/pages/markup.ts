/**
 * Turns &, <, > and double quotes into numeric references (< is 60); single quotes stay.
 */
export const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
