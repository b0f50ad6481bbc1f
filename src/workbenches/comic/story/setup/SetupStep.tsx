import { BookText } from 'lucide-react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { EmptyState } from '@/kit/status/EmptyState';
import { useComic, useComicScope, useComicWorkbench } from '../../editor/comicState';
import { changeComicMeta } from '../../editor/projectEdits';
import { noChapter, shortStory } from '../../project/chapters';
import { ChapterList } from '../chapters/ChapterList';
import { RewritePanel } from '../rewrite/RewritePanel';
import { PlanBar } from './PlanBar';
import { PlanOptions } from './PlanOptions';
import { PlanResult } from './PlanResult';
import { StoryText } from './StoryText';
import styles from './setup.module.css';

const modes = [
  { value: 'short', label: '短篇' },
  { value: 'long', label: '长篇' },
] as const;

const placeholders = {
  short: '粘贴小说、文案或字幕，也可以直接写一个故事…',
  long: '粘贴或写下本章正文…',
};

/** 创作设置: the story, how it is to be told, and the plan that is made of it. */
export function SetupStep() {
  const { nodeId } = useComicWorkbench();
  const mode = useComic(({ meta }) => (meta.workMode === 'long' ? 'long' : 'short'));
  const scope = useComicScope();
  return (
    <div className={styles.setup}>
      <aside className={styles.left} data-mode={mode}>
        <SegmentedControl
          aria-label="创作模式"
          value={mode}
          options={modes}
          onChange={workMode => changeComicMeta(nodeId, { workMode })}
        />
        {mode === 'long' ? (
          <ChapterList />
        ) : (
          <p className={styles.note}>一个完整的故事。小说较长时切换到长篇，分章编辑和生成。</p>
        )}
      </aside>
      <div className={styles.middle}>
        {scope === noChapter ? (
          <EmptyState icon={<BookText />} title="还没有章节" hint="在左侧添加章节，再填写正文" />
        ) : (
          <>
            <RewritePanel />
            <StoryText
              key={`${nodeId}/${scope}`}
              scope={scope}
              placeholder={placeholders[scope === shortStory ? 'short' : 'long']}
            />
          </>
        )}
      </div>
      <aside className={styles.right}>
        <div className={styles.options}>
          <PlanOptions />
          <PlanResult />
        </div>
        <PlanBar />
      </aside>
    </div>
  );
}
