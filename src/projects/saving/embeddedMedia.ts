/** An embedded medium that has become a file. */
export interface PersistedMedia {
  assetUrl: string;
  filePath: string;
  hash: string;
  mimeType: string;
  size: number;
  /** Absent when its record could not be written. */
  assetId?: string;
}
