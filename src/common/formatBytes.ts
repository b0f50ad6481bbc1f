const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A size for the user: "0 B", "1.5 KB", "24.3 MB". */
export function formatBytes(bytes: number): string {
  const step = Math.min(Math.floor(Math.log2(Math.max(bytes, 1)) / 10), units.length - 1);
  return `${Number((bytes / 1024 ** step).toFixed(1))} ${units[step]}`;
}
