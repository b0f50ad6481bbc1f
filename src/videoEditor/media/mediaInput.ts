import type { Input } from 'mediabunny';

/** The media library is large, and an empty cut needs none of it. */
export const loadMediaLibrary = () => import('./mediaLibrary');

/** Reads a file of any known container, piece by piece. The caller disposes of it. */
export async function openMediaInput(file: Blob): Promise<Input> {
  const { ALL_FORMATS, BlobSource, Input } = await loadMediaLibrary();
  return new Input({ source: new BlobSource(file), formats: ALL_FORMATS });
}
