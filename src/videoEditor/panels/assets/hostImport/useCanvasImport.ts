import { useEffect } from 'react';
import { duringActivity } from '../../../bridge/activities';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { useCanvasImportStore } from '../../../bridge/canvasImportStore';
import { useEditor } from '../../../core/hooks/useEditor';
import { toast } from '../../../ui/toast';
import { fetchCanvasFiles } from './bridgeFiles';
import { processCanvasImportEntries } from './canvasImport';

/** Takes in the media that the studio sends along from the canvas. */
export function useCanvasImport(
  bridge: WorkbenchBridge | undefined,
  processFiles: (batch: { files: File[] }) => Promise<unknown>,
): void {
  const { media } = useEditor();
  const hasEntries = useCanvasImportStore(state => state.pendingEntries.length > 0);
  useEffect(() => {
    const { pendingEntries: entries, clear } = useCanvasImportStore.getState();
    if (!hasEntries || entries.length === 0) return;
    clear();
    void duringActivity('canvasImport', () =>
      processCanvasImportEntries({
        entries,
        heldFiles: media.getAssets().flatMap(({ file, ephemeral }) => (ephemeral ? [] : file)),
        fetchFiles: (ids, nameOf) => fetchCanvasFiles(bridge, ids, nameOf),
        processFiles,
        notify: toast.warning,
      }),
    );
  }, [hasEntries, bridge, media, processFiles]);
}
