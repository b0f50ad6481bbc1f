const deviceNames = /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i;

/** The name as every system accepts it for a file or folder; empty when nothing of it is left. */
export function portableFileName(name: string): string {
  const safe = name
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it looks for
    .replace(/[<>:"/\\|?*\x00-\x1f]/g, '_')
    .replace(/\.{2,}/g, '.')
    .replace(/^\s+|[\s.]+$/g, '');
  return deviceNames.test(safe) ? `_${safe}` : safe;
}
