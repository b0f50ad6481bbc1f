import type { ModelConfig } from '@/models/contract/modelConfig';
import { getApiModelId, MODEL_CONFIGS } from '@/models/definitions/modelConfigs';
import { klingLipSyncModels, presenterModels } from '@/models/video/upstreamModels';
import { defaultTextModelCatalog } from '@/platform/features/textModels';
import type { SandboxContext } from '../context';
import { fingerprint, json } from '../router';
import { textPrice } from '../site/billing';
import { musicPrices } from '../workbenches/music/models';

const categories = { IMAGE: '图片', VIDEO: '视频', AUDIO: '音频', TEXT: '文本' } as const;

const priced = (unit: string, min: number, max = min) => ({
  unit,
  min: Number(min.toFixed(4)),
  max: Number(max.toFixed(4)),
});

function imagePrice(model: ModelConfig) {
  if (model.fixedImageCount || model.providers?.midjourney) return priced('次', 0.3);
  if (model.imageSupplier) return priced('张', 0.03);
  return priced('张', getApiModelId(model, 'parlo').startsWith('gemini-') ? 0.05 : 0.04);
}

/** By the second; a model with a few fixed lengths has a tier for each. */
function videoPrice({ videoSupplier, supportedDurations = [] }: ModelConfig) {
  const [least, most] = videoSupplier ? [0.06, 0.06] : [0.08, 0.1];
  const tiers = (supportedDurations.length <= 3 ? supportedDurations : []).map(duration => ({
    label: `${duration} 秒`,
    when: { duration },
    ...priced('条', least * duration, most * duration),
  }));
  return { ...priced('秒', least, most), tiers };
}

/** The one offered model without a definition. */
const klingLipSync: ModelConfig = {
  id: 'kling-advanced-lip-sync',
  name: 'Kling Advanced Lip Sync',
  mode: 'VIDEO',
};

const songs = Object.entries(musicPrices).map(([model, price]) => ({
  model_name: model,
  display_name: model,
  category: categories.AUDIO,
  currency: '¥',
  ...priced('次', price),
}));

/** Approximate, as a published table is: what a run really costs, its route says in a quote. */
const models = [...Object.values(MODEL_CONFIGS), klingLipSync].flatMap(model => {
  const { id, name, mode, providers } = model;
  // With a key of their own, users pay Ark and not this site.
  if (mode === 'TEXT' || providers?.volcengine) return [];
  const price =
    mode === 'IMAGE' ? imagePrice(model) : mode === 'VIDEO' ? videoPrice(model) : priced('次', 0.01, 0.5);
  return [{ model_name: id, display_name: name, category: categories[mode], currency: '¥', ...price }];
});

const texts = defaultTextModelCatalog.models.map(({ id, name }) => ({
  model_name: id,
  display_name: name,
  category: categories.TEXT,
  currency: '¥',
  ...priced('次', textPrice),
}));

/** Models that make a portrait or a film speak, priced by the second of the voice. */
const presenters = [
  { model_name: presenterModels.infiniteTalk, display_name: 'InfiniteTalk', ...priced('秒', 0.04) },
  { model_name: presenterModels.kling, display_name: '可灵数字人', ...priced('秒', 0.08) },
  { model_name: presenterModels.seedance, display_name: 'Seedance 数字人', ...priced('秒', 0.04) },
  { model_name: klingLipSyncModels.lipsync, display_name: '对口型', ...priced('秒', 0.06) },
].map(line => ({ ...line, category: categories.VIDEO, currency: '¥' }));

/** Speech recognition, priced by the piece of sound that is sent, and voices that are made of their description. */
const voices = [
  { model_name: 'whisper-large', display_name: '语音识别', ...priced('次', 0.02) },
  { model_name: 'seed-voice-design', display_name: '音色设计', ...priced('次', 0.2) },
].map(line => ({ ...line, category: categories.AUDIO, currency: '¥' }));

const data = [...models, ...texts, ...presenters, ...songs, ...voices];

const recommend = {
  enabled: true,
  title: '练习环境不花真钱',
  content: '这里的价格只从练习账号的余额里扣。先用低价模型试想法，满意后再换官方模型出成品。',
};

/** The account site's price list. */
export function addPriceRoutes({ router }: SandboxContext): void {
  const version = fingerprint(data, recommend);
  router.on('GET /api/frame_price', () =>
    json({ success: true, version, categories: Object.values(categories), data, recommend }),
  );

  router.on('GET /frame_price', ({ query }) => {
    const keyword = query.get('keyword') ?? '';
    const lines = data
      .filter(({ model_name }) => model_name.includes(keyword))
      .map(
        ({ display_name, min, max, unit }) => `${display_name}：¥${min}${max > min ? `~${max}` : ''}/${unit}`,
      );
    return {
      headers: { 'content-type': 'text/plain; charset=utf-8' },
      body: ['练习环境价格表', '', ...lines].join('\n'),
    };
  });
}
