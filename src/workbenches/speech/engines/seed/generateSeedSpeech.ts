/*
 * Makes a speech with seed-audio, from the first checks to a stored sound and its history entry.
 * `generateSeedSpeech` refuses or asks first, then starts the run with two callbacks: `makeSpeech`
 * does the work once the order has its payment, and `describeFailure` puts an error into words.
 * Within `makeSpeech` the references are hosted before the service is called, because the request
 * needs their addresses, and the answer is persisted before the result is returned.
 */
import { refuseWithoutKey } from '@/account/keys/requireGatewayKey';
import { persistSeedAudio } from '@/generation/families/audio/seedAudio';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { hostReferenceMedia } from '@/models/media/hosting';
import { longestReferenceSeconds, synthesizeSeedAudio } from '@/models/speech/seedAudio';
import { mayBeCharged } from '@/models/transport/failure';
import type { OrderPayment } from '@/orders/records';
import { describeSpeechFailure } from '../../failure/describeSpeechFailure';
import type { SpeechFailure } from '../../failure/records';
import { countScriptChars } from '../../script/plainScript';
import type { SpeechRun } from '../../stores/speechRun';
import { runTrackedSpeechTask } from '../../trackedTask';
import { orderSpeech } from '../keepSpeech';
import { mayGenerate } from '../mayGenerate';
import type { TimedSpeech } from '../result/timedSpeech';
import type { ReferenceItem, SeedGenerationInput } from './records';
import {
  checkSeedGeneration,
  estimateSeconds,
  longestSeconds,
  readTimestamps,
  seedModelId,
  seedParams,
  segmentingAdvice,
} from './seedRequest';

const maxBytes = 10 * 1024 * 1024;
const oversize = {
  audio: '参考音频不能超过 10MB，请压缩后重试',
  image: '参考图不能超过 10MB，请压缩后重试',
};

/** Where the service can fetch each sound and picture. */
async function hostReferences(items: readonly ReferenceItem[]): Promise<Map<ReferenceItem, string>> {
  // Keyed by the item object itself, so a lookup has to use the same objects as `input.refItems`;
  // a copy would find nothing. Voices have no file to host and are left out of the map.
  const hosted = new Map<ReferenceItem, string>();
  // One round for each kind, because the message for oversize files differs and the limit in
  // seconds holds for sounds only.
  for (const kind of ['audio', 'image'] as const) {
    const given = items.filter(item => item.kind === kind && item.url);
    const urls = given.map(({ url = '' }) => url);
    const addresses = await hostReferenceMedia(urls, {
      kind,
      maxBytes,
      oversizeMessage: oversize[kind],
      ...(kind === 'audio' && { longestSeconds: longestReferenceSeconds }),
    });
    // The addresses are matched to the items by position, so `urls` must keep the order of
    // `given`.
    given.forEach((item, at) => void hosted.set(item, addresses[at] ?? ''));
  }
  return hosted;
}

/**
 * The address and key of the service come from the order's payment and are not read again, so a
 * change of login during the hosting doesn't change who pays.
 */
async function makeSpeech(input: SeedGenerationInput, { baseUrl, apiKey, order }: OrderPayment<never>) {
  const { page, mode, refItems, text, historyExtra, ...settings } = input;
  const hosted = await hostReferences(refItems);
  const answer = await runTrackedSpeechTask(page === 'speech' ? 'speech' : 'audio-gen', seedModelId, () =>
    synthesizeSeedAudio({
      baseUrl,
      apiKey,
      params: seedParams(input, item => hosted.get(item)),
      order,
    }),
  );
  const timestamps = settings.enableSubtitle
    ? readTimestamps(answer.subtitle, answer.originalDuration)
    : undefined;
  const voice = refItems.find(({ kind }) => kind === 'voice');
  // What the history needs to bring the speech back. `refItems` has the full references, and
  // `refs` repeats the sounds and pictures by name and address alone. Both keep the item's own
  // address, not the hosted one. `historyExtra` comes last, so its keys win over those above.
  const config = {
    subMode: mode,
    voiceId: (mode === 'standard' && voice?.speaker) || null,
    ...settings,
    timestamps,
    refItems: refItems.map(({ id, kind, name, speaker, url }) => ({ id, kind, name, speaker, url })),
    refs: refItems.flatMap(({ kind, name, url }) => (kind !== 'voice' && url ? { name, url } : [])),
    ...historyExtra,
  };
  // `ogg_opus` names a coding, not a file extension.
  const extension = settings.format === 'ogg_opus' ? 'ogg' : settings.format;
  // Stored at once where that works: the sound itself may come with the answer, and is large.
  const { audioUrl } = await persistSeedAudio(answer);
  const sourceNodeId = refItems.find(({ nodeId }) => nodeId)?.nodeId;
  // In the file name, each character of the speaker outside letters, digits, `_` and `-` becomes
  // `_`: `a b.c` gives `a_b_c`.
  return {
    result: { audioUrl, timestamps, sourceNodeId },
    entry: {
      text,
      voiceName: voice?.name ?? '',
      provider: 'seed-audio',
      seg: seedModelId,
      page,
      config,
    },
    file: {
      filename: `seed-audio-${(voice?.speaker ?? 'ref').replace(/[^\w-]/g, '_')}-${Date.now()}.${extension}`,
    },
  };
}

const soundsTooLong = /超时|过长|太长|时长|too long|time-?out|duration/i;

/** Says what was ordered, and what to do about a speech that was too long for the service. */
function describeFailure(error: unknown, input: SeedGenerationInput, startedAt: number): SpeechFailure {
  const { page, mode, refItems, text, format, sampleRate, speechRate, loudnessRate, pitchRate } = input;
  const voice = refItems.find(({ kind }) => kind === 'voice');
  // Voices count as sounds here, so one voice, one sound and one picture are given as 2.
  const sounds = refItems.filter(({ kind }) => kind !== 'image');
  const failure = describeSpeechFailure(error, 'generate', {
    page,
    startedAt,
    action: 'generate',
    modelId: seedModelId,
    modelName: '豆包 Seed Audio',
    mode: String(input.historyExtra?.speechMode ?? mode),
    params: [
      `音色：${voice?.name ?? '未选择'}`,
      `参考素材：${sounds.length} 条`,
      `文本：${countScriptChars(text)} 字`,
      `格式：${format} / ${sampleRate}Hz`,
      `语速 ${speechRate} · 音量 ${loudnessRate} · 音调 ${pitchRate}`,
    ],
  });
  // The wording alone proves little, since a short text can time out as well. The estimate must
  // also be above 80 % of the longest speech; a limit of 120 seconds would put that line at 96.
  const isTooLong =
    soundsTooLong.test(failure.raw ?? '') && estimateSeconds(text, speechRate) > longestSeconds * 0.8;
  if (!isTooLong) return failure;
  // Whether it was paid matters more than why it failed.
  const title = mayBeCharged(error) ? failure.title : '单次最长只能生成约 2 分钟音频（约 500 字）';
  return { ...failure, title, solution: segmentingAdvice(page) };
}

/** Orders a speech from seed-audio. The run shows what is missing, and why an order has failed. */
export async function generateSeedSpeech(
  run: SpeechRun<TimedSpeech>,
  input: SeedGenerationInput,
): Promise<void> {
  // Leaves without a word while the run is busy, so a second click doesn't start another order.
  if (run.read().isGenerating || !mayGenerate()) return;
  // The input is checked only if the key gives no cause to refuse, so one problem is shown at a
  // time.
  const problem = refuseWithoutKey() ?? checkSeedGeneration(input);
  if (problem) return run.fail(problem);
  // Rounded before the comparison, so an estimate less than half a second over a whole-second
  // limit asks nothing.
  const seconds = Math.round(estimateSeconds(input.text, input.speechRate));
  if (seconds > longestSeconds) {
    const goesOn = await confirmDialog({
      title: '文本较长',
      message: `预计时长约 ${seconds} 秒，超过 ${longestSeconds} 秒时可能生成失败。\n\n${segmentingAdvice(input.page)}`,
      confirmLabel: '仍要生成',
      cancelLabel: '返回修改',
      danger: false,
    });
    if (!goesOn) return;
  }
  // Taken after the dialog, so the time the user spends deciding isn't counted.
  const startedAt = Date.now();
  await run.start(
    orders => orderSpeech<TimedSpeech>(orders, input, payment => makeSpeech(input, payment)),
    error => describeFailure(error, input, startedAt),
  );
}
