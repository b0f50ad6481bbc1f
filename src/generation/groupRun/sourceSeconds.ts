import { wait } from '@/common/async';
import { configOfRecord } from '../launch/modeParams';
import { measureVideoSeconds, videoQuotePolicy } from '../launch/videoSeconds';
import type { RunPlan } from '../plan/records';

type Plans = ReadonlyMap<string, RunPlan>;

/** The user waits for his question meanwhile. */
const longestMeasureMs = 5000;

/** The length of the film that a run makes. One that chooses none is as long as what it is made from. */
async function resultSecondsOf(plan: RunPlan, made: Plans): Promise<number | undefined> {
  const { record, references } = plan;
  if (record.duration === undefined && references.videos.length > 0) return sourceSecondsOf(plan, made);
  return configOfRecord(record).duration;
}

/**
 * The seconds of all films that go into a run; nothing when one can't be read in time. Those of the nodes in `made` are
 * still to be made, or made anew: their plans tell how long they will be.
 */
export async function sourceSecondsOf(
  { record, references }: RunPlan,
  made: Plans,
): Promise<number | undefined> {
  const films = references.videos.slice(0, videoQuotePolicy(record.apiModel)?.maxClips);
  const seconds = await Promise.all(
    films.map(({ url, nodeId }) => {
      const plan = made.get(nodeId ?? '');
      // Nodes may feed each other in a ring.
      const others = new Map([...made].filter(([id]) => id !== nodeId));
      if (plan) return resultSecondsOf(plan, others);
      return Promise.race([measureVideoSeconds([url]), wait(longestMeasureMs).then(() => undefined)]);
    }),
  );
  return seconds.every(one => one !== undefined) ? seconds.reduce((sum, one) => sum + one, 0) : undefined;
}
