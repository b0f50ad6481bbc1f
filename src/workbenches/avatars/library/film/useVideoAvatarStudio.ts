import { useRef, useState } from 'react';
import { errorMessage, failedAt } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { useDraft } from '@/kit/drafts';
import { probeMediaSeconds } from '@/models/media/probes';
import { prepareAvatarVideoSource } from '../../clips/videoSource';
import { freeAvatarName, isAvatarNameTaken } from '../../names';
import type { AvatarRecord, PendingClip } from '../../records';
import { pendingClips } from '../../services';
import {
  emptyFilmForm,
  filmFormOf,
  filmRequestOf,
  isMadeOfFilm,
  type VideoAvatarForm,
  validateVideoAvatarForm,
} from './filmForm';

export type FilmView = 'session' | 'history';

interface FilmStudioOptions {
  avatars: readonly AvatarRecord[];
  jobs: readonly PendingClip[];
  intake?: typeof prepareAvatarVideoSource;
  /** Seconds of a film at a public address. */
  measure?(url: string): Promise<number | undefined>;
}

interface Intake {
  isBusy: boolean;
  warning: string;
  error: string;
}

const atRest: Intake = { isBusy: false, warning: '', error: '' };
const reloadFailed = '无法读取这个数字人的原视频，不能重新编辑';
/** A second click of a double click starts nothing. */
const pauseMs = 1000;

/** Makes digital humans of films, and follows those that were begun since it was opened. */
export function useVideoAvatarStudio({
  avatars,
  jobs,
  intake = prepareAvatarVideoSource,
  measure = url => probeMediaSeconds(url, 'video'),
}: FilmStudioOptions) {
  const [form, setForm, settle] = useDraft('avatar-film', emptyFilmForm);
  const [state, setState] = useState(atRest);
  const [view, setView] = useState<FilmView>('session');
  const [startedIds, setStartedIds] = useState<readonly string[]>([]);
  const startedAt = useRef(Number.NEGATIVE_INFINITY);
  /** Rises when something else is asked for: an answer to what was before is dropped. */
  const turn = useRef(0);

  const making = jobs.flatMap(({ id, status, request }) =>
    status === 'done' ? [] : { id, name: request.name },
  );
  const names = [...avatars, ...making];
  const problemOf = (checked: VideoAvatarForm) =>
    validateVideoAvatarForm(checked, isAvatarNameTaken(checked.name, names));
  const problem = problemOf(form);

  function open() {
    startedAt.current = Number.NEGATIVE_INFINITY;
    // A film takes minutes to upload: one that nothing was made of yet is still there, or still on its way.
    if (form.videoUrl === form.usedFilm) settle();
    if (!state.isBusy) setState(atRest);
    setView('session');
    setStartedIds([]);
  }

  /** Runs with the busy mark. */
  async function busily<Result>(work: () => Promise<Result>, take: (result: Result) => Partial<Intake>) {
    const own = ++turn.current;
    setState({ ...atRest, isBusy: true });
    const ended = await work().then(
      result => () => take(result),
      error => () => ({ error: maskSecrets(errorMessage(error)) }),
    );
    if (turn.current === own) setState({ ...atRest, ...ended() });
  }

  const pickFile = (file: File) =>
    busily(
      () => intake(file),
      source => {
        if (!source.ok) return { error: source.error };
        const { videoUrl, coverUrl, videoSec = 0, warn = '' } = source;
        setForm(now => ({ ...now, videoUrl, coverUrl, videoSec }));
        return { warning: warn };
      },
    );

  function follow(id: string) {
    setStartedIds(ids => [id, ...ids.filter(known => known !== id)]);
    setView('session');
  }

  /** False when it came too soon after another. */
  function start(ready: VideoAvatarForm): boolean {
    if (performance.now() - startedAt.current < pauseMs) return false;
    startedAt.current = performance.now();
    follow(pendingClips.start(filmRequestOf(ready)));
    return true;
  }

  async function reload(avatar: AvatarRecord, take: (loaded: VideoAvatarForm) => Partial<Intake>) {
    if (!isMadeOfFilm(avatar)) return;
    await busily(async () => {
      try {
        const seconds = await measure(avatar.originUrl ?? '');
        if (!seconds) throw new Error('无法读取原视频的时长');
        const taken = names.map(({ name }) => name);
        return { ...filmFormOf(avatar, seconds), name: freeAvatarName(avatar.name, taken) };
      } catch (cause) {
        throw failedAt(reloadFailed, cause);
      }
    }, take);
  }

  const load = (avatar: AvatarRecord, voiceId?: string) =>
    reload(avatar, loaded => {
      setForm({ ...loaded, ...(voiceId && { voiceId }) });
      return {};
    });

  return {
    form,
    change: (changes: Partial<VideoAvatarForm>) => setForm(now => ({ ...now, ...changes })),
    ...state,
    problem,
    view,
    setView,
    session: startedIds.flatMap(id => jobs.find(job => job.id === id) ?? []),
    open,
    /** Opens with what a digital human was made of, and another voice, whatever was still awaited. */
    async openRegenerate(avatar: AvatarRecord, voiceId: string) {
      open();
      await load(avatar, voiceId);
    },
    pickFile,
    generate() {
      if (state.isBusy || problem || !start(form)) return;
      // The next one from this film needs a name of its own.
      setForm(now => ({ ...now, name: '', usedFilm: form.videoUrl }));
    },
    async edit(avatar: AvatarRecord) {
      if (!state.isBusy) await load(avatar);
    },
    async regenerate(avatar: AvatarRecord) {
      if (state.isBusy) return;
      await reload(avatar, loaded => {
        const refusal = problemOf(loaded);
        if (!refusal) start(loaded);
        return { error: refusal };
      });
    },
    retry(id: string) {
      pendingClips.retry(id);
      follow(id);
    },
  };
}

export type VideoAvatarStudio = ReturnType<typeof useVideoAvatarStudio>;
