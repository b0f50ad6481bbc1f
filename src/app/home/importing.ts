import { create } from 'zustand';

/** The files that are being imported; it goes on while the user works in another project. */
export const useImporting = create<{ files: readonly File[] }>()(() => ({ files: [] }));

export async function showImporting(file: File, work: Promise<unknown>): Promise<void> {
  useImporting.setState(({ files }) => ({ files: [...files, file] }));
  try {
    await work;
  } finally {
    useImporting.setState(({ files }) => ({ files: files.filter(other => other !== file) }));
  }
}
