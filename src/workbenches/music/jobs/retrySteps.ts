import { planCreate, planRemix } from '../model/chains';
import { isCreateEngine } from '../model/engines';
import type { MusicJobStep, MusicStepName, MusicWork } from '../model/musicWork';
import { findRemixSource } from '../model/sources';
import { preparationLastsMs } from './orders';

/** An upload or a preparation whose product is known. A song has to be fetched again, for its sound was let go. */
export const isFinished = ({ name, result }: MusicJobStep): boolean =>
  (name.startsWith('upload-') || name === 'cover-preprocess') && Boolean(result);

const wasOrdered = (step: MusicJobStep | undefined) => Boolean(step?.taskId);

function canBeReused(step: MusicJobStep, keepsSong: boolean, now: number): boolean {
  if (step.name.startsWith('upload-')) return Boolean(step.result) || wasOrdered(step);
  if (step.name === 'generate') return wasOrdered(step);
  if (step.name !== 'cover-preprocess') return false;
  // A song that was ordered with it doesn't need it any more.
  return step.result ? keepsSong || now - (step.submittedAt ?? 0) < preparationLastsMs : wasOrdered(step);
}

/** The steps of a failed song's next attempt, by its record. */
function planAgain(song: MusicWork, find: (id: string) => MusicWork | undefined): MusicStepName[] {
  const { remix, engine, lyrics, instrumental, title, voiceRef } = song;
  if (!remix) {
    if (!isCreateEngine(engine)) throw new Error('创作记录的模型无效');
    return planCreate({ model: engine, instrumental, lyrics, title, voiceRef });
  }
  const source = findRemixSource(remix, find);
  if (source) {
    return planRemix({ ...remix, lyrics, source: remix.keepLyrics ? { ...source, lyrics } : source }).steps;
  }
  const steps = song.job?.steps ?? [];
  const from = steps.findIndex(step => step.name === 'generate');
  if (!wasOrdered(steps[from])) throw new Error('参考音乐已删除，无法重试');
  return steps.slice(from).map(step => step.name);
}

/** A task that is still running gets a new half hour; one that was paid for isn't ordered again. */
export const waitAgain = (step: MusicJobStep, now: number): MusicJobStep =>
  isFinished(step) ? step : { ...step, resumedAt: now };

export function planRetry(
  song: MusicWork,
  find: (id: string) => MusicWork | undefined,
  now: number,
): MusicJobStep[] {
  const old = new Map(song.job?.steps.map(step => [step.name, step]));
  const names = planAgain(song, find);
  const keepsSong = names.includes('generate') && wasOrdered(old.get('generate'));
  return names.map(name => {
    const step = old.get(name);
    return step && canBeReused(step, keepsSong, now) ? waitAgain(step, now) : { name };
  });
}
