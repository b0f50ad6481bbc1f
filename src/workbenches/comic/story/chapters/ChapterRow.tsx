import { GripVertical, X } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { useSortableRow } from '@/kit/lists/Sortable';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { changeComicMeta, comicToast } from '../../editor/projectEdits';
import { makingForPages } from '../../pages/queue/comicQueues';
import { countChapterPages, deleteChapter } from '../../project/chapters';
import { patchComic } from '../../project/patch';
import { comicParts, findComicRun } from '../../project/runs';
import type { ComicChapter } from '../../records';
import styles from './chapters.module.css';

const statusLabels: Record<string, string> = { draft: '草稿', generating: '生成中', done: '已完成' };

async function askToDelete(nodeId: string, { id, title }: ComicChapter) {
  const making =
    makingForPages(nodeId, id) ?? (findComicRun(nodeId, comicParts.rewrite(id)) ? '改写' : undefined);
  const loss = making ? `本章正在${making}，已提交的任务仍会扣费，结果不会保留。` : '';
  const isSure = await confirmDialog({
    title: '删除章节',
    message: `${loss}删除「${title}」将同时清除本章分镜与角色，且不可恢复。继续？`,
    confirmLabel: '删除',
  });
  if (isSure && patchComic(nodeId, comic => deleteChapter(comic, id))) comicToast(`已删除「${title}」`);
}

interface ChapterRowProps {
  chapter: ComicChapter;
  isActive: boolean;
  /** Chapters can't be moved or deleted while a plan is being made. */
  isHeld: boolean;
}

export function ChapterRow({ chapter, isActive, isHeld }: ChapterRowProps) {
  const { id, title, status } = chapter;
  const { nodeId } = useComicWorkbench();
  const counts = useComic(comic => {
    const { pageCount, generatedCount } = countChapterPages(comic, id);
    return `${pageCount} 页 · 已生成 ${generatedCount}`;
  });
  const { row, handle } = useSortableRow(id, isHeld);
  return (
    <li {...row} className={styles.chapter} data-active={isActive || undefined}>
      <IconButton
        {...handle}
        size="sm"
        label={`拖动排序${title}`}
        title="拖动调整章节顺序"
        className={styles.handle}
        disabled={isHeld}
      >
        <GripVertical size={14} />
      </IconButton>
      <button
        type="button"
        className={styles.choose}
        aria-pressed={isActive}
        onClick={() => isActive || changeComicMeta(nodeId, { activeChapterId: id })}
      >
        <strong>{title}</strong>
        <small className="cx-fine">{counts}</small>
      </button>
      <span className={styles.status} data-status={status}>
        {statusLabels[status] ?? '失败'}
      </span>
      <IconButton
        size="sm"
        label={`删除${title}`}
        title="删除章节"
        disabled={isHeld}
        onClick={() => void askToDelete(nodeId, chapter)}
      >
        <X size={14} />
      </IconButton>
    </li>
  );
}
