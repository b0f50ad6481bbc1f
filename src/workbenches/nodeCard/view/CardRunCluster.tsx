import { type RefObject, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/shallow';
import { flushPromptEditor } from '@/console/prompt/editor/mirror';
import { RunCluster, type RunClusterProps } from '@/console/run/RunCluster';
import { useRunPrice } from '@/console/run/useRunPrice';
import { currentChannel } from '@/generation/launch/readiness';
import { runCard } from '../run/runCard';
import type { Card } from '../state/card';
import { isCutByRun } from '../state/reshoot';
import { useCardState } from './useCardState';

const submittingMs = 2000;

/**
 * The action of the run button and the Enter key. A press while a run is prepared, or just after it has started, does
 * nothing.
 */
export function useCardRun(card: Card, inputRef: RefObject<HTMLTextAreaElement | null>) {
  const isBusy = useRef(false);
  const [isSubmitting, setSubmitting] = useState(false);

  async function run() {
    if (isBusy.current) return;
    isBusy.current = true;
    setSubmitting(true);
    try {
      flushPromptEditor(inputRef.current);
      if (!(await runCard(card))) return;
      await new Promise(resolve => setTimeout(resolve, submittingMs));
    } finally {
      isBusy.current = false;
      setSubmitting(false);
    }
  }
  return { run: () => void run(), isSubmitting };
}

export function CardRunCluster({
  card,
  ...cluster
}: { card: Card } & Pick<RunClusterProps, 'inputRef' | 'loading' | 'onRun'>) {
  const state = useCardState(card, 'mode', 'modelId', 'taskType', 'settings', 'sent');
  const { mode, modelId, taskType, settings } = state;
  const isBlocked = useStore(card.store, ({ plan, clip }) => plan.lacks.length > 0 && !isCutByRun(clip));
  const spokenText = useStore(card.store, ({ plan }) => (mode === 'AUDIO' ? plan.record.prompt : ''));
  // Films that only the prompt mentions are paid for too.
  const videoUrls = useStore(
    card.store,
    useShallow(({ plan }) => plan.record.refVideos ?? []),
  );
  const cutSeconds = useStore(card.store, ({ clip }) =>
    isCutByRun(clip) ? clip.range.end - clip.range.start : undefined,
  );
  const price = useRunPrice({
    mode,
    taskType,
    modelId,
    config: settings,
    counts: cutSeconds ? { ...state.sent, video: 1 } : state.sent,
    apiProvider: currentChannel(),
    videoUrls,
    cutSeconds,
    spokenText,
  });
  return (
    <RunCluster
      {...cluster}
      {...price}
      count={settings.count}
      showCountSelector={mode !== 'TEXT'}
      runStatus={isBlocked ? 'blocked' : 'ready'}
    />
  );
}
