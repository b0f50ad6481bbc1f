import { drafts, useDraft } from '@/kit/drafts';
import { replacedText } from '../../../koubo/model/replacedText';
import type { KouboOutputs, KouboStages } from '../../../koubo/records';
import type { VideoJob } from '../jobs/records';
import { displayTitle } from '../jobs/snapshots';

type Script = KouboOutputs['script'];

interface ScriptDraft {
  title: string;
  text: string;
  /** The job's script that was last taken over. */
  seen?: Script;
  /** The text that a rewriting or an extraction has replaced. */
  replaced: string;
}

const draftOf = (output?: Script): ScriptDraft => ({
  title: displayTitle(output),
  text: output?.text ?? '',
  seen: output,
  replaced: '',
});

/** Whether the title was taken from the text, and follows it. */
const isAutomatic = ({ seen, title }: ScriptDraft) =>
  seen?.titleAuto === true && title === displayTitle(seen);

const withScript = (draft: ScriptDraft, output: Script): ScriptDraft => ({
  seen: output,
  text: output.text,
  title: isAutomatic(draft) ? displayTitle(output) : draft.title,
  replaced: replacedText(draft, output.text),
});

const placeFor = (avatarId: string) => `talking-head/new/${avatarId}`;
const placeIn = (jobId: string) => `talking-head/${jobId}`;

/** Keeps the unspoken script of a job that goes, for the next job of its digital human. */
export function handBackScript({ id, avatarId, data }: Pick<VideoJob, 'id' | 'avatarId' | 'data'>): void {
  const { script, voice } = data.koubo.stages;
  // Until a voice is made, the draft is the next job's already.
  if (voice.status === 'idle') return;
  const saved = draftOf(script.output);
  const draft = drafts.read(placeIn(id), saved);
  const isSpoken = voice.status === 'done' && draft.text === saved.text;
  if (!isSpoken && draft.text.trim()) drafts.write(placeFor(avatarId), draft);
  drafts.remove(placeIn(id));
}

/** The script until it is spoken. It gives way to a script that the job writes. */
export function useScriptDraft(
  { id, avatarId }: Pick<VideoJob, 'id' | 'avatarId'>,
  { script, voice }: Pick<KouboStages, 'script' | 'voice'>,
) {
  // Until a voice is made, a job goes with its window, and the next one for this digital human takes over.
  const isPassing = voice.status === 'idle';
  const place = isPassing ? placeFor(avatarId) : placeIn(id);
  const [draft, change, settle] = useDraft(place, draftOf(isPassing ? undefined : script.output));
  /** Takes over the job's script, also when the window was closed over the work. */
  const take = (output: Script | undefined) =>
    change(now => (output && output.text !== now.seen?.text ? withScript(now, output) : now));
  if (script.output && script.output.text !== draft.seen?.text) take(script.output);

  return {
    ...draft,
    ownTitle: isAutomatic(draft) ? '' : draft.title,
    setTitle: (title: string) => change(now => ({ ...now, title })),
    setText: (text: string) => change(now => ({ ...now, text })),
    swapBack: () => change(now => ({ ...now, text: now.replaced, replaced: now.text })),
    take,
    /** A voice that was made before brings its script along, with its title. A text that wasn't spoken stays for the next job. */
    pick(output: Script) {
      if (!isPassing) change(now => ({ ...withScript(now, output), title: displayTitle(output) }));
      else if (!draft.text.trim()) settle();
    },
    /** The job has it from now on. Another text may have been begun meanwhile. */
    handOver: () => isPassing && drafts.read(place, draft).text === draft.text && settle(),
  };
}
