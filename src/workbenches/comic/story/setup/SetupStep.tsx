import { BookText } from 'lucide-react';
import { EmptyState } from '@/kit/status/EmptyState';
import { useComicScope, useComicWorkbench } from '../../editor/comicState';
import { noChapter, shortStory } from '../../project/chapters';
import { AdoptStory } from '../chapters/AdoptStory';
import { ChapterList } from '../chapters/ChapterList';
import { RewritePanel } from '../rewrite/RewritePanel';
import { PlanBar } from './PlanBar';
import { PlanOptions } from './PlanOptions';
import { PlanResult } from './PlanResult';
import { StoryText } from './StoryText';
import styles from './setup.module.css';

const placeholders = {
  short: '粘贴小说、文案或字幕，也可以直接写一个故事…',
  long: '粘贴或写下本章正文…',
};

/** 创作设置: the story, how it is to be told, and the plan that is made of it. */
export function SetupStep() {
  const { nodeId } = useComicWorkbench();
  const scope = useComicScope();
  return (
    <div className={styles.setup}>
      {scope !== shortStory && (
        <aside className={styles.left}>
          <ChapterList />
        </aside>
      )}
      <div className={`cx-column cx-grow ${styles.middle}`}>
        {scope === noChapter ? (
          <EmptyState
            icon={<BookText />}
            title="还没有章节"
            hint="在左侧添加章节，再填写正文"
            actions={<AdoptStory />}
          />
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
