import { Download } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { useComicWorkbench } from '../editor/comicState';
import { comicParts, useComicRun } from '../project/runs';
import type { ComicPage } from '../records';
import { exportSinglePage } from './exportActions';

export function PageExportButton({ page }: { page: ComicPage }) {
  const { nodeId } = useComicWorkbench();
  const isSaving = useComicRun(nodeId, comicParts.exportedPage(page.id)) !== undefined;
  return (
    <Tooltip content={page.image ? '导出' : '该页暂无成图'}>
      <IconButton
        size="sm"
        label="导出"
        disabled={!page.image || isSaving}
        onClick={() => exportSinglePage(nodeId, page)}
      >
        <Download />
      </IconButton>
    </Tooltip>
  );
}
