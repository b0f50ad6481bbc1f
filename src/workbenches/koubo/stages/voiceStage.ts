import { createLog } from '@/common/log';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import type { KouboOutputs } from '../records';
import { type KouboRun, runKouboStage, type StageTask } from './runner';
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

/** The recording, or the spoken script. */
export async function synthesizeKouboVoice(
  { state: { materials, params, stages } }: Pick<KouboRun, 'state'>,
  task: StageTask,
  services: VoiceServices,
): Promise<KouboOutputs['voice']> {
  const { origin, voiceId, speed, volume, emotion } = params.voice;
  let source = materials.uploadedAudio;
  if (origin === 'upload') {
    if (!source) throw new Error('尚未上传配音音频');
  } else {
    const text = stages.script.output?.text;
    if (!text) throw new Error('尚未完成文案，无法合成配音');
    source = await task.collect(
      async remember => {
        const taskId = await services.orderSpeech({
          text,
          ttsVoiceId: voiceId,
          ttsSpeed: speed,
          ttsVolume: volume,
          ttsEmotion: emotion,
        });
        await remember(taskId);
        return services.awaitSpeech(taskId);
      },
      taskId => services.awaitSpeech(taskId),
    );
  }
  const audioUrl = await services.keep(source, 'audio');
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
