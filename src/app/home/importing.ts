import { create } from 'zustand';

/** The file that is being imported; it goes on while the user works in another project. */
export const useImporting = create<{ fileName: string | undefined }>()(() => ({ fileName: undefined }));

export async function showImporting(file: File, work: Promise<unknown>): Promise<void> {
  useImporting.setState({ fileName: file.name });
  try {
    await work;
  } finally {
    useImporting.setState({ fileName: undefined });
  }
}
