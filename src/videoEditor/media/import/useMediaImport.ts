import { useCallback, useState } from 'react';
import { useEditor } from '../../core/hooks/useEditor';
import type { MediaAsset } from '../../model/media';
import { addMediaFiles } from './addMediaFiles';

/** `addMediaFiles` for a panel that shows the progress, in percent. */
export function useMediaImport() {
  const editor = useEditor();
  const [runningBatches, setRunningBatches] = useState(0);
  const [progress, setProgress] = useState(0);

  const processFiles = useCallback(
    async ({ files }: { files: Iterable<File> | null | undefined }): Promise<MediaAsset[]> => {
      setRunningBatches(count => count + 1);
      setProgress(0);
      const stored = await addMediaFiles({
        editor,
        files: [...(files ?? [])],
        onProgress: state => setProgress(state.progress),
      });
      setRunningBatches(count => count - 1);
      setProgress(0);
      return stored;
    },
    [editor],
  );

  return { processFiles, isProcessing: runningBatches > 0, progress };
}
