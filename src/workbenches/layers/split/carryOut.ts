import { errorMessage } from '@/common/errors';
import type { NativeLayer, SplitWish } from '../stack/records';
import { type LayerRun, UselessAnswerError } from '../work/layerWork';
import { bringPicture, storePicture } from '../work/orders';
import { perMilleTag } from './boxes';
import { logRoute, logSplitSummary } from './diagnostics';
import { splitByPainting } from './paintedSplit';
import { readBitmap } from './pictures';
import { splitParentOf } from './pieces';
import { receiveAnswer } from './receive';
import type { LayerSplitToolkit } from './toolkit';

/** Stores pictures that came as data in the answer: nodes must not hold them as text. */
const storeEmbedded = ({ orders }: LayerRun, layers: readonly NativeLayer[]) =>
  Promise.all(
    layers.map(async layer =>
      layer.image.startsWith('data:') ? { ...layer, image: await bringPicture(orders, layer.image) } : layer,
    ),
  );

export function promptFor({ boxes, bbox, prompt = '' }: SplitWish): string | undefined {
  if (bbox) return perMilleTag(bbox);
  if (!boxes?.length) return prompt.trim() || undefined;
  const tags = boxes.map(perMilleTag).join(' ');
  const more = prompt.trim() && ` 补充描述：${prompt.trim()}`;
  return `${tags} 只拆分以上框内的元素，把框内的每个元素各自提取为独立图层；框外的内容不要拆分，完整保留在底图里${more}`;
}

/**
 * Logs the failure of a native split and throws it on. Another way of splitting would be paid for again, and be worse.
 */
const failsOn = (text: string) => (error: unknown) => {
  logRoute('native', `${text}${errorMessage(error)}`);
  throw error;
};

async function splitWhole(run: LayerRun, wish: SplitWish, { splitNatively }: LayerSplitToolkit) {
  if (!splitNatively) {
    throw new Error('当前模型不支持拆分图层。请到「设置 → 模型显示」开启 seedream5.0-pro（官）');
  }
  const startedAt = Date.now();
  const source = run.stack.source.image;
  const layers = await splitNatively({ picture: await readBitmap(source), source }).catch(
    failsOn('原生分层调用失败，直接报错不降级：'),
  );
  if (layers.length < 2) {
    logRoute('native', `原生分层只回了 ${layers.length} 张，视为没拆开，直接报错不降级`);
    throw new UselessAnswerError(
      `模型只返回了 ${layers.length} 张图，没有拆出图层。请换一张主体更清晰的图，或稍后重试`,
    );
  }
  logRoute('native', `原生分层返回 ${layers.length} 层`);
  await run.land({ step: 'answer', wish, layers: await storeEmbedded(run, layers) });
  await receiveAnswer(run);
  const { length } = layers;
  logSplitSummary({ task: '一键自动拆', route: 'native', produced: length, generations: length, startedAt });
}

async function splitOneLayer(run: LayerRun, wish: SplitWish, toolkit: LayerSplitToolkit) {
  const { name, prompt, bbox = wish.boxes?.[0] } = wish;
  const label = prompt || name;
  const source = splitParentOf(run.stack, wish)?.image || run.stack.source.image;
  const picture = await readBitmap(source);
  if (toolkit.splitNatively) {
    const asked = promptFor(wish);
    logRoute('native', `按需拆层「${label}」——${asked ? `定向：${asked}` : '该层全自动拆分'}`);
    const layers = await toolkit
      .splitNatively({ picture, source, prompt: asked })
      .catch(failsOn(`按需拆层「${label}」原生调用失败，直接报错不降级：`));
    await run.land({ step: 'answer', wish, layers: await storeEmbedded(run, layers) });
    return receiveAnswer(run, toolkit);
  }
  logRoute('diff', `按需拆层「${label}」——通道不支持原生分层`);
  const { cutout, repaired } = await splitByPainting(picture, { name, prompt, bbox }, toolkit);
  const piece = { bbox: cutout.bbox, image: await storePicture(cutout.picture) };
  await run.land({ step: 'pieces', wish, result: { pieces: [piece], parentImage: repaired } });
}

/**
 * Orders the split that the user wishes, and brings its layers into the stack. After a failure or a restart, goes on
 * with the answer that has arrived.
 */
export async function carryOutSplit(
  run: LayerRun,
  wish: SplitWish,
  toolkit: LayerSplitToolkit,
): Promise<void> {
  if (run.stack.arrival) return receiveAnswer(run, toolkit);
  if (wish.mode === 'auto') return splitWhole(run, wish, toolkit);
  const boxes = wish.boxes ?? [];
  if (toolkit.splitNatively || boxes.length < 2) return splitOneLayer(run, wish, toolkit);
  // A model that can't split natively takes one box at a time.
  for (const box of boxes) await splitOneLayer(run, { ...wish, boxes: undefined, bbox: box }, toolkit);
}
