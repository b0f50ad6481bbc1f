/*
 * Moves the entries waiting in the import store into the project. Once there are some, an effect
 * takes them out of the store, fetches their files and passes on those that the project doesn't
 * hold yet. The returned flag covers both the waiting and the import itself.
 */
import { useEffect, useState } from 'react';
import { duringActivity } from '../../../bridge/activities';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { useCanvasImportStore } from '../../../bridge/canvasImportStore';
import { useEditor } from '../../../core/hooks/useEditor';
import { toast } from '../../../ui/toast';
import { fetchCanvasFiles } from './bridgeFiles';
import { processCanvasImportEntries } from './canvasImport';

/** Takes in the media that the studio sends along from the canvas. True until they are there. */
export function useCanvasImport(
  bridge: WorkbenchBridge | undefined,
  processFiles: (batch: { files: File[] }) => Promise<unknown>,
): boolean {
  const { media } = useEditor();
  const [isImporting, setImporting] = useState(false);
  const hasEntries = useCanvasImportStore(state => state.pendingEntries.length > 0);
  useEffect(() => {
    // Reads the store as it is now, not as it was at render, so entries that another run has taken
    // since aren't imported twice.
    const { pendingEntries: entries, clear } = useCanvasImportStore.getState();
    if (!hasEntries || entries.length === 0) return;
    // Taken out before the slow work starts, so that a rerun of the effect finds nothing to
    // import. The effect has no cleanup, and the import under way goes on.
    clear();
    setImporting(true);
    // Ephemeral assets are left out of the comparison, so a file that matches only one of them is
    // still imported.
    void duringActivity('canvasImport', () =>
      processCanvasImportEntries({
        entries,
        heldFiles: media.getAssets().flatMap(({ file, ephemeral }) => (ephemeral ? [] : file)),
        fetchFiles: (ids, nameOf) => fetchCanvasFiles(bridge, ids, nameOf),
        processFiles,
        notify: toast.warning,
      }),
    ).finally(() => setImporting(false));
  }, [hasEntries, bridge, media, processFiles]);
  // Entries count from the first render that sees them, before the effect has set `isImporting`.
  return hasEntries || isImporting;
}
