import { BookImage } from 'lucide-react';
import { Suspense, useEffect, useMemo, useState } from 'react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Spinner } from '@/kit/status/Loading';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import type { OverlayProps } from '../../frame/records';
import { WorkbenchFrame } from '../../frame/WorkbenchFrame';
import { ChapterChoice } from '../story/chapters/ChapterChoice';
import { fetchComicConfig } from '../story/config';
import { ComicTitle } from './ComicTitle';
import { type ComicStep, ComicWorkbenchContext } from './comicState';
import styles from './editor.module.css';
import { comicPlaces } from './places';

const { barTools, setup: Setup, pages: Pages, cast: Cast, output } = comicPlaces;

const steps: readonly { value: ComicStep; label: string; isThere: boolean }[] = [
  { value: 'setup', label: '创作设置', isThere: Boolean(Setup) },
  { value: 'pages', label: '分镜生图', isThere: Boolean(Pages || Cast) },
  { value: 'output', label: '配音导出', isThere: output.length > 0 },
];
const shownSteps = steps.filter(({ isThere }) => isThere);

function Step({ step }: { step: ComicStep }) {
  if (step === 'setup') return Setup && <Setup />;
  if (step === 'output') {
    return (
      <div className={styles.output}>
        {output.map((Part, index) => (
          <Part key={index} />
        ))}
      </div>
    );
  }
  return (
    <div className={styles.pagesStep}>
      {Pages && (
        <div className={styles.pages}>
          <Pages />
        </div>
      )}
      {Cast && (
        <aside className={styles.cast}>
          <Cast />
        </aside>
      )}
    </div>
  );
}

/**
 * The way from a story to pages, in three steps. All that the workbench shows it reads from its node, and changes go
 * there at once.
 */
export function ComicWorkbench({ request: { nodeId }, onClose }: OverlayProps<{ nodeId: string }>) {
  const [step, goTo] = useState<ComicStep>(shownSteps[0]?.value ?? 'setup');
  usePanelTracking('studio.comic');
  const state = useMemo(() => ({ nodeId, step, goTo }), [nodeId, step]);
  useEffect(() => void fetchComicConfig(), []);
  return (
    <ComicWorkbenchContext value={state}>
      <WorkbenchFrame
        title="一键漫画"
        icon={<BookImage size={16} />}
        subject={
          <>
            <ComicTitle />
            <ChapterChoice />
          </>
        }
        onClose={onClose}
        actions={
          <>
            {shownSteps.length > 1 && (
              <SegmentedControl
                aria-label="步骤"
                size="sm"
                value={step}
                options={shownSteps}
                onChange={goTo}
              />
            )}
            <Suspense>
              {barTools.map((Tool, index) => (
                <Tool key={index} />
              ))}
            </Suspense>
          </>
        }
      >
        <Suspense
          fallback={
            <div className={styles.loading}>
              <Spinner size={24} />
            </div>
          }
        >
          <Step step={step} />
        </Suspense>
      </WorkbenchFrame>
    </ComicWorkbenchContext>
  );
}
