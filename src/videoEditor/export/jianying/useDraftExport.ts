import { useEffect, useRef, useState } from 'react';
import type { BridgeParams } from '@/common/cutBridge/methods';
import { errorMessage } from '@/common/errors';
import { duringActivity } from '../../bridge/activities';
import type { WorkbenchBridge } from '../../bridge/bridgeClient';
import type { EditorCore } from '../../core/EditorCore';
import { useEditor } from '../../core/hooks/useEditor';
import { frameRateToNumber } from '../../model/frames';
import { toast } from '../../ui/toast';
import { useExportDialogStore } from '../exportDialogStore';
import {
  callJianying,
  DRAFT_FAILURE,
  exportJianyingDraft,
  findDraftRoot,
  type JianyingExportSource,
  type WrittenDraft,
} from './exportDraft';

type DraftTarget = BridgeParams<'jianying.pickRoot'>['purpose'];

export type DoneDraft = WrittenDraft & { target: DraftTarget };

type DraftStatus =
  | { kind: 'loading' | 'unsupported' | 'idle' }
  | { kind: 'exporting'; progress: number }
  | ({ kind: 'done' } & DoneDraft);

function gatherSource({ project, scenes, media }: EditorCore): JianyingExportSource {
  const { metadata, settings } = project.getActive();
  return {
    tracks: scenes.getActiveScene().tracks,
    media: media.getAssets(),
    canvas: settings.canvasSize,
    background: settings.background,
    fps: frameRateToNumber(settings.fps),
    projectName: metadata.name,
  };
}

/** The folder that the user picks. Nothing when they cancelled, or were told why there is no dialog. */
async function pickDraftFolder(bridge: WorkbenchBridge, purpose: DraftTarget): Promise<string | null> {
  try {
    const { root } = await callJianying(bridge, 'jianying.pickRoot', { purpose });
    if (root && purpose === 'jianying' && !/com\.lveditor\.draft[\\/]?$/.test(root)) {
      toast.warning('这个目录看起来不是剪映的草稿目录，导出的草稿可能不会出现在剪映里。');
    }
    return root;
  } catch (error) {
    toast.warning(errorMessage(error, '无法打开文件夹选择框'));
    return null;
  }
}

export function useDraftExport(bridge: WorkbenchBridge) {
  const editor = useEditor();
  const [status, setStatus] = useState<DraftStatus>({ kind: 'loading' });
  const [root, setRoot] = useState<string | null>(null);
  const [isPicking, setPicking] = useState(false);
  const isShown = useRef(false);

  useEffect(() => {
    isShown.current = true;
    void findDraftRoot(bridge).then(found => {
      setRoot(found.root);
      setStatus({ kind: found.supported ? 'idle' : 'unsupported' });
    });
    return () => {
      isShown.current = false;
    };
  }, [bridge]);

  /** The system's dialog doesn't block the page: a panel that was closed meanwhile must not export unseen. */
  async function pick(purpose: DraftTarget) {
    setPicking(true);
    const folder = await pickDraftFolder(bridge, purpose);
    setPicking(false);
    if (folder && purpose === 'jianying') setRoot(folder);
    return isShown.current ? folder : null;
  }

  async function exportTo(folder: string | null, target: DraftTarget) {
    if (!folder) return;
    const { setBusy } = useExportDialogStore.getState();
    const onProgress = (progress: number) => setStatus({ kind: 'exporting', progress });
    onProgress(0);
    setBusy(true);
    try {
      const written = await duringActivity('draft', () =>
        exportJianyingDraft({ bridge, root: folder, source: gatherSource(editor), onProgress }),
      );
      setStatus({ kind: 'done', ...written, target });
    } catch (error) {
      toast.error(errorMessage(error, DRAFT_FAILURE));
      setStatus({ kind: 'idle' });
    } finally {
      setBusy(false);
    }
  }

  return {
    status,
    root,
    isPicking,
    changeRoot: () => pick('jianying'),
    exportToJianying: async () => exportTo(root ?? (await pick('jianying')), 'jianying'),
    saveAs: async () => exportTo(await pick('saveAs'), 'saveAs'),
    reveal: (path: string) =>
      callJianying(bridge, 'jianying.reveal', { path }).catch(error =>
        toast.warning(errorMessage(error, '无法打开文件夹')),
      ),
  };
}
