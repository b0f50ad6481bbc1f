import { isRecord } from '@/common/isRecord';
import { oncePer } from '@/common/oncePer';
import { isMadeFrom } from '@/generation/results/isMadeFrom';
import {
  type KouboStage,
  type KouboStageName,
  type KouboStages,
  type KouboState,
  type KouboSummary,
  kouboStageNames,
} from '../records';
import { kouboInputs, kouboStageFingerprint } from './fingerprint';

export const untitledKoubo = '未命名口播';

const idleStage: KouboStage<never> = { status: 'idle', fingerprint: '', updatedAt: 0 };

const eachStage = (stageOf: (name: KouboStageName) => KouboStage): KouboStages =>
  Object.fromEntries(kouboStageNames.map(name => [name, stageOf(name)])) as unknown as KouboStages;

export function createKouboState(): KouboState {
  return {
    rev: 0,
    title: '',
    materials: { overlays: [] },
    params: {
      voice: { origin: 'tts', voiceId: '', speed: 1, volume: 1 },
      cover: { styleId: '' },
      final: { subtitleStyleId: '', outputWidth: 1080, outputHeight: 1920, trimStart: 0, trimEnd: 0 },
    },
    presets: {},
    stages: eachStage(() => idleStage),
  };
}

const emptyKoubo = createKouboState();

const recordOr = <Value extends object>(value: unknown, usual: Value): Value =>
  isRecord(value) ? { ...usual, ...value } : usual;

/** A project file may come from anywhere: what is missing or no record at all is as in a new production. */
function checkedKoubo(stored: Record<string, unknown>): KouboState {
  const params = recordOr(stored.params, emptyKoubo.params);
  const materials = recordOr(stored.materials, emptyKoubo.materials);
  const stages = recordOr(stored.stages, emptyKoubo.stages);
  // Earlier versions kept one voice aside, when a restored film had replaced it.
  const { spokenAside: spoken, ...fields } = stored;
  const createdAt = stages.voice?.updatedAt;
  return {
    ...emptyKoubo,
    ...(isRecord(spoken) && { voiceHistory: [{ id: 'aside', createdAt, spoken } as never] }),
    ...fields,
    materials: { ...materials, overlays: Array.isArray(materials.overlays) ? materials.overlays : [] },
    params: {
      ...params,
      voice: recordOr(params.voice, emptyKoubo.params.voice),
      cover: recordOr(params.cover, emptyKoubo.params.cover),
      final: recordOr(params.final, emptyKoubo.params.final),
    },
    stages: eachStage(name => recordOr<KouboStage>(stages[name], idleStage)),
  };
}

const stateOf = oncePer((stored: Record<string, unknown>) => withFits(checkedKoubo(stored), true));

/** The production in a node's or a job's data; an empty one before the first change. Same data, same record. */
export function readKoubo(data: object | undefined): KouboState {
  const stored = data && 'koubo' in data ? data.koubo : undefined;
  return isRecord(stored) ? stateOf(stored) : emptyKoubo;
}

/** The film's title on cards and in names of files; empty for a new one. */
export const kouboTitle = ({ title, stages }: Pick<KouboState, 'title' | 'stages'>): string =>
  title || stages.script.output?.title || '';

function overallStatus(stages: KouboStages): KouboSummary['kouboStatus'] {
  const all = kouboStageNames.map(name => stages[name].status);
  for (const status of ['running', 'error', 'stale'] as const) {
    if (all.includes(status)) return status;
  }
  return all.every(status => status === 'done') ? 'done' : 'idle';
}

export function summarizeKoubo(state: KouboState): KouboSummary {
  const { stages } = state;
  const running = kouboStageNames.find(name => stages[name].status === 'running');
  return {
    kouboTitle: kouboTitle(state),
    kouboStatus: overallStatus(stages),
    kouboDoneCount: kouboStageNames.filter(name => stages[name].status === 'done').length,
    kouboCoverImage: stages.cover.output?.image,
    kouboFinalVideo: stages.final.output?.videoUrl,
    kouboRunningStage: running,
    kouboRunningSince: running && (stages[running].startedAt ?? stages[running].updatedAt),
  };
}

/** The record with its summary, as nodes and jobs store it. */
export interface KouboFields extends KouboSummary {
  koubo: KouboState;
}

export const kouboFields = (state: KouboState): KouboFields => ({ koubo: state, ...summarizeKoubo(state) });

export type KouboPatch = Partial<KouboState>;

/** The stages with one changed, the others as they are. */
export const withStage = <Name extends KouboStageName>(
  stages: KouboStages,
  name: Name,
  change: Partial<KouboStage<Name>>,
): KouboStages => ({ ...stages, [name]: { ...stages[name], ...change } });

/**
 * Whether a stage's output was made from other inputs than the present ones, whatever has become of its last run. The
 * finished film is outdated with anything that is heard or seen in it: new words reach it only through all the others.
 */
export function isOutdated(state: KouboState, name: KouboStageName): boolean {
  const { output } = state.stages[name];
  if (!output) return false;
  const isOfOldParts = () => (['voice', 'avatar', 'subtitle'] as const).some(part => isOutdated(state, part));
  return !isMadeFrom(output.madeFrom, kouboInputs(state, name)) || (name === 'final' && isOfOldParts());
}

/**
 * The production, with each finished stage done or outdated by what its output was made from. Earlier versions have kept
 * only a fingerprint of that; where they have said "done", as `isStored`, it was so.
 */
function withFits(state: KouboState, isStored = false): KouboState {
  let { stages } = state;
  for (const name of kouboStageNames) {
    const { status, output, fingerprint } = stages[name];
    if (!output || (status !== 'done' && status !== 'stale')) continue;
    const wasFitting = () =>
      (isStored && status === 'done') || fingerprint === kouboStageFingerprint(state, name);
    if (output.madeFrom === undefined && wasFitting()) {
      const madeFrom = kouboInputs(state, name);
      stages = withStage(stages, name, { output: { ...output, madeFrom } as never });
    }
    const present = isOutdated({ ...state, stages }, name) ? 'stale' : 'done';
    if (present !== status) stages = withStage(stages, name, { status: present });
  }
  return stages === state.stages ? state : { ...state, stages };
}

/** The production after whatever changes it: finished stages that were made from something else are outdated. */
export const changedKoubo = (state: KouboState, patch: KouboPatch): KouboState => ({
  ...withFits({ ...state, ...patch }),
  rev: state.rev + 1,
});
