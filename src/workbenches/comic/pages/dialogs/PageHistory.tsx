import { Button } from '@/kit/controls/Button';
import { useComicWorkbench } from '../../editor/comicState';
import { comicParts, useComicRun } from '../../project/runs';
import type { ComicPage } from '../../records';
import { restorePicture } from '../pageActions';
import type { PageDialogsProps } from './PageDialogs';
import { Versions } from './Versions';

/** The pictures that a page had before, each of which can come back. */
export function PageHistory({
  page: { id, pageNo, history },
  onOpen,
  onClose,
}: Pick<PageDialogsProps, 'onOpen' | 'onClose'> & { page: ComicPage }) {
  const { nodeId } = useComicWorkbench();
  const isDrawing = useComicRun(nodeId, comicParts.page(id)) !== undefined;
  return (
    <Versions
      of={`第 ${pageNo} 页`}
      versions={history}
      note="恢复前当前图也会入档"
      none="暂无历史版本 —— 首次生成后旧图会自动入档"
      held={isDrawing ? '该页正在生成' : undefined}
      tools={({ id: entryId, image, promptSnapshot }) => (
        <>
          {promptSnapshot && (
            <Button
              variant="ghost"
              size="sm"
              onClick={() => onOpen({ kind: 'prompt', pageId: id, text: promptSnapshot })}
            >
              查看当时提示词
            </Button>
          )}
          {image && (
            <Button
              variant="ghost"
              size="sm"
              onClick={() => onOpen({ kind: 'preview', pageId: id, entryId })}
            >
              大图
            </Button>
          )}
        </>
      )}
      onRestore={entry => restorePicture(nodeId, id, entry)}
      onClose={onClose}
    />
  );
}
