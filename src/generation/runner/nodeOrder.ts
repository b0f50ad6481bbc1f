import { canonicalJson } from '@/common/canonicalJson';
import { fnv1a } from '@/common/fnv1a';
import type { OnProgress } from '@/models/contract/generationParams';
import type { OrderKind, OrderPlace } from '@/orders/records';
import { collectTask } from '../families/collectTask';
import type { GenerationTaskState, RunNodeData } from '../records';
import { linkOf } from '../results/mediaFiles';
import type { RunResult } from './dispatchContract';
import { accessForTask } from './modelAccess';
import { resolveActualResultId } from './resultIds';

/** What a run of a node has ordered. Its media are shown by their links first, and stored from there. */
export const nodeOrder = (
  prompt: string,
  onProgress: OnProgress,
): OrderKind<GenerationTaskState, RunResult> => ({
  name: 'node.run',
  async collect(task) {
    const access = accessForTask(task);
    if (!access.apiKey) throw new Error('Missing API key, cannot resume task');
    return collectTask(task.pollType, { ...task, ...access, prompt, onProgress });
  },
});

/** The slots of a node are ordered apart. */
export const placeOfResult = (projectId: string | undefined, resultId: string): OrderPlace => ({
  projectId,
  id: resolveActualResultId(resultId),
  part: resultId,
});

/**
 * What a node shows of its run, and what is noted of where it was begun. Nothing of it is sent: the prompt holds the looks,
 * and the pictures are told apart from the record.
 */
const unsent: readonly string[] = [
  'modelName',
  'workbenchModel',
  'paramsSummary',
  'midjourney',
  'originalPrompt',
  'sentPrompt',
  'mktTemplateIds',
  'mentionedNodes',
  'promptSourceNodeIds',
  'apiRefChannel',
  'references',
  'refImage',
  'refImages',
  'refNodeIds',
  'refVideos',
  'refVideoNodeIds',
  'refAudios',
  'refAudioNodeIds',
  'klingReferenceVideoEnabled',
] satisfies (keyof RunNodeData | 'workbenchModel')[];

/** The same for the same settings, words and references: then it is the same order. */
export function wishOf(data: RunNodeData, ...more: unknown[]): string {
  const { refVideos: apiRefVideos, refAudios: apiRefAudios } = data;
  const sent = Object.entries({ apiRefVideos, apiRefAudios, ...data }).filter(
    ([field]) => !unsent.includes(field),
  );
  // A reference may have become a file since.
  const asFetched = (_: string, value: unknown) => (typeof value === 'string' ? linkOf(value) : value);
  const stored: unknown = JSON.parse(JSON.stringify([Object.fromEntries(sent), more], asFetched));
  return (fnv1a(canonicalJson(stored)) >>> 0).toString(36);
}
