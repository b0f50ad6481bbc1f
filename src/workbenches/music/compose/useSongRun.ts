import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { requireGatewayKey } from '@/account/keys/requireGatewayKey';
import { toast } from '@/kit/dialogs/toast';
import { useFlash } from '@/kit/useFlash';
import { humanizeErrorText } from '@/models/errors/errorText';
import { musicJobRunner } from '../jobs/musicJobRunner';
import type { MusicWork } from '../model/musicWork';
import type { MusicWorkbenchActions } from '../state/musicWorkbench';
import { readChosenTextModel } from './chosenTextModel';
import type { ComposerDraft } from './draft/composerDraft';
import type { RemixView } from './draft/remixView';
import { createWish, type FieldErrors, findErrors, remixWish } from './draft/requests';
import { type FormPage, shownDraft } from './draft/songDraft';

interface SongRunOptions {
  page: FormPage;
  composer: Pick<ComposerDraft, 'store' | 'writing'>;
  view: RemixView;
  source: MusicWork | undefined;
  actions: Pick<MusicWorkbenchActions, 'setWallView' | 'select'>;
  /** Called when the errors show. */
  onRefused(): void;
}

/** A run is handed over within milliseconds: a double click would buy two songs. */
const takenMs = 2000;

/** Checks the draft and orders the song. */
export function useSongRun({ page, composer, view, source, actions, onRefused }: SongRunOptions) {
  const { store, writing } = composer;
  const isWriting = useStore(writing).length > 0;
  const [errors, setErrors] = useState<FieldErrors>({});
  const [failure, setFailure] = useState<string>();
  const [isTaken, showTaken] = useFlash(takenMs);
  const takenUntil = useRef(0);

  function clear() {
    setErrors({});
    setFailure(undefined);
  }

  const [shown, setShown] = useState({ page, sourceId: source?.id });
  if (shown.page !== page || shown.sourceId !== source?.id) {
    setShown({ page, sourceId: source?.id });
    if (shown.page !== page) clear();
    else if (source) setErrors(({ ref, ...others }) => others);
  }

  useEffect(
    () =>
      store.subscribe((changed, old) => {
        const [next, before] = [shownDraft(changed, page), shownDraft(old, page)];
        if (next.mode !== before.mode) return setErrors({});
        if (next.prompt !== before.prompt && next.prompt.trim()) setErrors(({ desc, ...others }) => others);
        if (next.lyrics !== before.lyrics) setErrors(({ lyrics, ...others }) => others);
      }),
    [store, page],
  );

  async function submit() {
    if (performance.now() < takenUntil.current || isWriting) return;
    const draft = shownDraft(store.getState(), page);
    const textModelId = readChosenTextModel();
    const found = findErrors({ page, draft, view, source, textModelId });
    setErrors(found);
    if (Object.keys(found).length > 0) {
      toast.error('无法开始：请补全标红的必填项');
      return onRefused();
    }
    takenUntil.current = Number.POSITIVE_INFINITY;
    setFailure(undefined);
    showTaken();
    try {
      requireGatewayKey();
      const id =
        page === 'remix' && source
          ? await musicJobRunner.startRemix({ ...remixWish(draft, view), source, textModelId })
          : await musicJobRunner.startCreate({ ...createWish(draft), textModelId });
      actions.setWallView('session');
      actions.select(id);
      toast.info(page === 'remix' ? '改编任务已提交' : '创作任务已提交');
      takenUntil.current = performance.now() + takenMs;
      showTaken();
    } catch (error) {
      setFailure(humanizeErrorText(error));
      takenUntil.current = 0;
    }
  }

  return {
    errors,
    failure,
    clear,
    closeFailure: () => setFailure(undefined),
    isTaken,
    isWriting,
    submit,
  };
}
