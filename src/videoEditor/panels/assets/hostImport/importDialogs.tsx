/*
 * Sets up the shared import dialog for its two sources. Each variant supplies its texts, its way
 * to list and identify items and its fetcher; open state, bridge and file handler pass through
 * from the caller.
 */
import type { HostMediaKind } from '@/common/cutBridge/methods';
import { fetchCanvasFiles, fetchLibraryFiles, listCanvasMedia, listLibraryMedia } from './bridgeFiles';
import { HostImportDialog, type ImportDialogCopy, type ImportDialogProps } from './HostImportDialog';

const usualCopy = { confirm: '导入', busy: '正在导入…' };

export function AssetLibraryImportDialog({ kind, ...dialog }: ImportDialogProps & { kind?: HostMediaKind }) {
  return (
    <HostImportDialog
      {...dialog}
      source="资产库"
      copy={{ ...usualCopy, title: '从资产库导入', empty: '暂无可用素材。' }}
      load={bridge => listLibraryMedia(bridge, kind)}
      idOf={item => item.id}
      fetchFiles={fetchLibraryFiles}
    />
  );
}

export function CanvasImportDialog({
  kind,
  copy,
  ...dialog
}: ImportDialogProps & { kind?: HostMediaKind; copy?: Partial<ImportDialogCopy>; single?: boolean }) {
  // The canvas listing takes no kind, so the items are filtered after they arrive. Texts given by
  // the caller are spread last and replace the usual ones singly.
  return (
    <HostImportDialog
      {...dialog}
      source="画布"
      copy={{ ...usualCopy, title: '从画布导入', empty: '当前画布上没有可导入的图片、视频或音频。', ...copy }}
      load={async bridge => (await listCanvasMedia(bridge)).filter(item => !kind || item.kind === kind)}
      idOf={item => item.nodeId}
      fetchFiles={fetchCanvasFiles}
    />
  );
}
