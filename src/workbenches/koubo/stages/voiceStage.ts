import { createLog } from '@/common/log';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import type { OrderKind } from '@/orders/records';
import type { KouboOutputs, KouboState } from '../records';
import { type KouboRun, runKouboStage, type StageTask } from './runner';
import { type KouboServices, kouboServices, kouboVoiceModel } from './services';
import { paddedVoiceSec, padVoiceWithSilence } from './voiceSound';

const log = createLog('koubo');

type VoiceServices = Pick<
  KouboServices,
  'orderSpeech' | 'awaitSpeech' | 'measure' | 'read' | 'keep' | 'keepSound'
>;

/** Two sounds of one length may be measured so far apart. */
const measuringError = 0.02;

/** The voice with silence behind it, where it is too short to be lip-synced. Whatever fails, the voice stays as it was. */
async function padVoice(audioUrl: string, seconds: number, services: VoiceServices) {
  const plain = { audioUrl, durationSec: seconds };
  const target = paddedVoiceSec(seconds);
  if (target <= seconds) return plain;
  try {
    const padded = await services.keepSound(
      await padVoiceWithSilence(await services.read(audioUrl, 'audio/wav')),
    );
    const measured = await services.measure(padded, 'audio');
    if (measured !== undefined && Math.abs(measured - target) <= measuringError) {
      return { audioUrl: padded, durationSec: target };
    }
    log.warn('[口播/配音] 补静音结果时长不对，沿用原音频地址', { audioUrl, target, measured });
  } catch (error) {
    log.warn('[口播/配音] 补静音失败，沿用原音频地址', audioUrl, error);
  }
  return plain;
}

/** A spoken script. Its task is the gateway's id. */
export const speechOrder = ({
  awaitSpeech,
  keep,
}: Pick<KouboServices, 'awaitSpeech' | 'keep'>): OrderKind<string, string> => ({
  name: 'koubo.voice',
  collect: awaitSpeech,
  keep: link => keep(link, 'audio'),
});

export const spokenScript = speechOrder(kouboServices);

/** Has the script spoken. */
async function speak(
  { params, stages }: KouboState,
  task: StageTask,
  services: VoiceServices,
): Promise<string> {
  return task.order(speechOrder(services), async payment => {
    const text = stages.script.output?.text;
    if (!text) throw new Error('尚未完成文案，无法合成配音');
    const { voiceId: ttsVoiceId, speed: ttsSpeed, volume: ttsVolume, emotion: ttsEmotion } = params.voice;
    const speech = { text, ttsVoiceId, ttsSpeed, ttsVolume, ttsEmotion };
    await payment.accepted(await services.orderSpeech(payment, speech));
    return undefined;
  });
}

async function keepRecording({ materials }: KouboState, { keep }: VoiceServices): Promise<string> {
  if (!materials.uploadedAudio) throw new Error('尚未上传配音音频');
  return keep(materials.uploadedAudio, 'audio');
}

/** The recording, or the spoken script. */
export async function synthesizeKouboVoice(
  { state }: Pick<KouboRun, 'state'>,
  task: StageTask,
  services: VoiceServices,
): Promise<KouboOutputs['voice']> {
  // A speech that was ordered stays one, whatever the user has chosen since.
  const origin = task.ordered ? 'tts' : state.params.voice.origin;
  const audioUrl = await (origin === 'upload'
    ? keepRecording(state, services)
    : speak(state, task, services));
  const seconds = await services.measure(audioUrl, 'audio');
  // A length of 0 can't be lip-synced, and the next stage says so.
  if (!seconds || seconds <= 0) return { audioUrl, origin, durationSec: 0 };
  return { ...(await padVoice(audioUrl, seconds, services)), origin };
}

export const runKouboVoiceStage = (run: KouboRun, services: VoiceServices = kouboServices): Promise<void> =>
  runKouboStage('voice', run, task => synthesizeKouboVoice(run, task, services), {
    modelId: () =>
      run.state.params.voice.origin === 'upload' ? undefined : resolveModelRoute(kouboVoiceModel).apiModelId,
  });
