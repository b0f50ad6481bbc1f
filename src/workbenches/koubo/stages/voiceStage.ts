import { createLog } from '@/common/log';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import type { KouboOutputs, KouboState } from '../records';
import { type KouboRun, keepProduct, runKouboStage, type StageTask } from './runner';
import { type KouboServices, kouboServices, kouboVoiceModel } from './services';
import { paddedVoiceSec, padVoiceWithSilence } from './voiceSound';

const log = createLog('koubo');

type VoiceServices = Pick<
  KouboServices,
  'gateway' | 'orderSpeech' | 'awaitSpeech' | 'measure' | 'read' | 'keep' | 'keepSound'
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

/** Orders the script as speech, unless that was done before. */
async function speak(
  { params, stages }: KouboState,
  task: StageTask,
  services: VoiceServices,
): Promise<string> {
  async function order() {
    const text = stages.script.output?.text;
    if (!text) throw new Error('尚未完成文案，无法合成配音');
    const { voiceId: ttsVoiceId, speed: ttsSpeed, volume: ttsVolume, emotion: ttsEmotion } = params.voice;
    return task.order(() => services.orderSpeech({ text, ttsVoiceId, ttsSpeed, ttsVolume, ttsEmotion }));
  }
  const taskId = task.ordered ?? (await order());
  return task.collect(services.awaitSpeech(taskId).then(link => keepProduct(services.keep(link, 'audio'))));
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
  runKouboStage(
    'voice',
    run,
    async task => {
      services.gateway();
      return synthesizeKouboVoice(run, task, services);
    },
    {
      modelId: () =>
        run.state.params.voice.origin === 'upload'
          ? undefined
          : resolveModelRoute(kouboVoiceModel).apiModelId,
    },
  );
