import { Select } from '@/kit/overlays/Select';
import { useComic, useComicScope, useComicWorkbench } from '../../editor/comicState';
import { changeComicMeta } from '../../editor/projectEdits';
import { inChapterOrder } from '../../project/chapters';
import styles from './chapters.module.css';

/** Which chapter of a novel the step shows, and the way to another one. 创作设置 has the whole list instead. */
export function ChapterChoice() {
  const { nodeId, step } = useComicWorkbench();
  const chapters = useComic(({ meta }) => meta.chapters);
  const isNovel = useComic(({ meta }) => meta.workMode === 'long');
  const activeId = useComicScope();
  if (!isNovel || step === 'setup' || chapters.length === 0) return null;
  return (
    <Select
      aria-label="章节"
      className={styles.choice}
      value={activeId}
      options={inChapterOrder(chapters).map(({ id, title }) => ({ value: id, label: title }))}
      onChange={activeChapterId => changeComicMeta(nodeId, { activeChapterId })}
    />
  );
}
