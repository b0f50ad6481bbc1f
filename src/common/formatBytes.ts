const units = ['B', 'KB', 'MB', 'GB', 'TB'];

/** A size for the user: "0 B", "1.5 KB", "24.3 MB". An unknown one counts as nothing. */
export function formatBytes(bytes: number): string {
  const size = Math.max(bytes || 0, 0);
  const step = Math.min(Math.floor(Math.log2(Math.max(size, 1)) / 10), units.length - 1);
  return `${Number((size / 1024 ** step).toFixed(1))} ${units[step]}`;
}
