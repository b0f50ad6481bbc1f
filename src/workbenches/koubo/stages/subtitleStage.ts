import { announceBalanceChange } from '@/account/wallet/balance/credits';
import { cutLongLine } from '@/common/subtitleLines';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';
import { buildSrt } from '@/models/transcription/transcript';
import type { OrderKind } from '@/orders/records';
import type { KouboCaption, KouboOutputs, KouboState } from '../records';
import { alignSubtitlesToScript } from './alignSubtitles';
import { type KouboRun, runKouboStage, type StageTask } from './runner';
import { type KouboServices, kouboServices } from './services';

/** The name under which the recognition is known to users and reports. */
export const asrModel = 'whisper-large';

type SubtitleServices = Pick<KouboServices, 'read'> & { transcribe: typeof transcribeInParts };

/**
 * Cuts captions to the voice, and each to the next one: nothing is heard before it begins or after it has ended, and a
 * recogniser's line may end late.
 */
function fitToVoice(segments: readonly KouboCaption[], seconds: number): KouboCaption[] {
  const end = seconds > 0 ? seconds : Infinity;
  return segments
    .map((segment, index) => {
      const start = Math.min(Math.max(0, segment.start), end);
      const { start: next = end } = segments[index + 1] ?? {};
      return { ...segment, start, end: Math.min(segment.end, end, next > start ? next : end) };
    })
    .filter(segment => segment.end > segment.start);
}

/** The lines as the workbench and the film show them. */
export const subtitlesOf = (segments: KouboCaption[]) => ({ srt: buildSrt(segments), segments });

/** The answer is what was heard. */
const hearingOrder: OrderKind<never, KouboCaption[]> = { name: 'koubo.subtitle' };

/** The captions that were heard in this voice before, if any: they cost nothing more. */
export function heardBefore({ subtitle, voice }: KouboState['stages']): KouboCaption[] | undefined {
  const { asrAudioUrl, rawSegments = [] } = subtitle.output ?? {};
  return asrAudioUrl === voice.output?.audioUrl && rawSegments.length > 0 ? rawSegments : undefined;
}

async function makeSubtitles(
  { stages }: KouboState,
  task: StageTask,
  { read, transcribe }: SubtitleServices,
): Promise<KouboOutputs['subtitle']> {
  const { audioUrl, durationSec = 0, madeFrom } = stages.voice.output ?? {};
  if (!audioUrl) throw new Error('尚未完成配音，无法识别字幕');
  const rawSegments =
    heardBefore(stages) ??
    (await task.orderPart(hearingOrder, {
      wish: audioUrl,
      async send(payment) {
        const audio = await read(audioUrl, 'audio/wav');
        return (await transcribe({ ...payment, audio, name: 'koubo-voice' })).segments;
      },
    }));
  const { segments, reason } = alignSubtitlesToScript(
    fitToVoice(rawSegments, durationSec),
    stages.script.output?.text ?? '',
    madeFrom?.text ?? undefined,
  );
  const isOtherText = reason === 'length-mismatch' || reason === 'low-similarity';
  return {
    ...subtitlesOf(segments.flatMap(cutLongLine)),
    rawSegments,
    asrAudioUrl: audioUrl,
    ...(isOtherText && { isOtherText }),
  };
}

/** Hears when each sentence is said. A voice that was heard before is only aligned anew, which costs nothing. */
export const runKouboSubtitleStage = (
  run: KouboRun,
  services: SubtitleServices = {
    ...kouboServices,
    transcribe: request => transcribeInParts(request).finally(announceBalanceChange),
  },
): Promise<void> =>
  runKouboStage('subtitle', run, task => makeSubtitles(run.state, task, services), {
    modelId: () => asrModel,
  });
