/** Hands bytes to the browser's own download. */
export function downloadBlob(blob: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = fileName;
  link.rel = 'noopener';
  link.click();
  // A browser that asks where to save reads the address only after the answer.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
