/** Whether bytes begin with these characters, each of which stands for one byte. "?" stands for any. */
export const startsAs = (bytes: Uint8Array, start: string): boolean =>
  [...start].every((mark, at) => mark === '?' || bytes[at] === mark.charCodeAt(0));
