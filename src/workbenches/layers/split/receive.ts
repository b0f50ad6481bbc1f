import { errorMessage } from '@/common/errors';
import { NotOrderedHereError } from '@/orders/run';
import { runPixelJob } from '../pixels/runPixelJob';
import type { NativeLayer } from '../stack/records';
import { type LayerRun, UselessAnswerError } from '../work/layerWork';
import { bringPicture, storePicture } from '../work/orders';
import { logRoute } from './diagnostics';
import { inpaintParentLayer } from './paintedSplit';
import { readBitmap } from './pictures';
import { layerOfAnswer, type SplitPiece, type SplitResult, splitParentOf } from './pieces';
import type { LayerSplitToolkit } from './toolkit';

/** Adds each layer as soon as its picture is stored. A picture that can't be fetched doesn't stop the others. */
async function receiveLayers(run: LayerRun, layers: readonly NativeLayer[]) {
  const done = run.stack.progress?.done ?? 0;
  /** Settles when the layer before has landed: pictures are fetched side by side, but land in order. */
  let turn: Promise<void> = Promise.resolve();
  const rest = layers.slice(done).map((layer, place) => {
    const stored = bringPicture(run.orders, layer.image).then(
      image => ({ image }),
      error => ({ image: '', error }),
    );
    const before = turn;
    turn = (async () => {
      const [result] = await Promise.all([stored, before]);
      const record = layerOfAnswer(layer, done + place, result.image);
      if (!('error' in result)) return run.land({ step: 'layer', layer: record });
      const failedReason = errorMessage(result.error);
      await run.land({ step: 'failure', text: `${record.name}：${failedReason}` });
      await run.land({ step: 'layer', layer: { ...record, failed: true, failedReason } });
    })();
    return turn;
  });
  await Promise.all(rest);
}

type Painter = Pick<LayerSplitToolkit, 'generateImage'>;

/** Cuts the pieces out of an answer, and makes the split picture without them. */
async function cutPieces(
  run: LayerRun,
  layers: readonly NativeLayer[],
  painter?: Painter,
): Promise<SplitResult> {
  const { stack } = run;
  const wish = stack.arrival?.wish ?? { mode: 'one', name: '' };
  const parent = splitParentOf(stack, wish);
  const label = wish.prompt || wish.name;
  const picture = await readBitmap(parent?.image || stack.source.image);
  const { isTransparent } = await runPixelJob('inspect', { picture });
  const files = await Promise.all(layers.map(({ image }) => bringPicture(run.orders, image)));
  const pictures = await Promise.all(files.map(readBitmap));
  const [base, ...others] = layers;

  async function punch(pieces: { picture: Blob; bbox?: SplitPiece['bbox'] }[]) {
    const holes = pieces.flatMap(({ picture: piece, bbox }) => (bbox ? { picture: piece, bbox } : []));
    if (holes.length === 0) return {};
    const { picture: rest, isEmptied } = await runPixelJob('punchHoles', { picture, pieces: holes });
    return isEmptied
      ? { isEmptied, parentImage: await storePicture(rest) }
      : { parentImage: await storePicture(rest) };
  }

  if (others.length > 0 && pictures[0]) {
    logRoute('native', `按需拆层「${label}」原生返回 ${layers.length} 层（1 底 + ${others.length} 子层）`);
    const cut = pictures.slice(1);
    const pieces = others.map(({ name, description, bbox }, index) => ({
      name,
      description,
      bbox,
      image: files[index + 1] as string,
    }));
    // Under a layer with transparency the model paints a white background, which is of no use.
    if (isTransparent) logRoute('native', `按需拆层「${label}」输入带透明通道——弃模型白底图，父层本地挖洞`);
    const left = isTransparent
      ? await punch(others.map(({ bbox }, index) => ({ bbox, picture: cut[index] as Blob })))
      : { parentImage: files[0] };
    return { pieces, ...left };
  }

  const cutout = pictures[0] && (await runPixelJob('cropToVisible', { picture: pictures[0] }));
  if (!cutout) {
    logRoute('native', `按需拆层「${label}」原生只回 1 张且无透明内容，视为没拆开`);
    throw new UselessAnswerError('模型没有拆出图层。请调整框选范围或稍后重试');
  }
  const { bbox } = cutout;
  const piece = {
    name: base?.name,
    description: base?.description,
    bbox,
    image: await storePicture(cutout.picture),
  };
  if (isTransparent) logRoute('native', `按需拆层「${label}」solo + 透明输入——本地挖洞替代补 1 次挖空生图`);
  if (isTransparent || !painter) return { pieces: [piece], ...(await punch([cutout])) };
  logRoute('native', `按需拆层「${label}」原生只回 1 张（元素层），补 1 次挖空补全`);
  const repaired = await inpaintParentLayer({ picture, name: label, boxes: [bbox] }, painter).catch(
    async error => {
      // The element is paid for, and is kept also when the repair fails.
      if (error instanceof NotOrderedHereError) return;
      await run.land({ step: 'failure', text: `挖空补全失败：${errorMessage(error)}` });
    },
  );
  return {
    pieces: [piece],
    ...(repaired ? { parentImage: repaired } : await punch([cutout])),
  };
}

/** Fills the places of layers whose pictures an earlier version of the studio couldn't fetch. */
async function receiveLate(run: LayerRun) {
  for (const layer of run.stack.layers) {
    if (!layer.remoteImage) continue;
    const { failed: _, failedReason: _reason, remoteImage, ...rest } = layer;
    try {
      await run.land({
        step: 'layer',
        layer: { ...rest, image: await bringPicture(run.orders, remoteImage) },
      });
    } catch (error) {
      const failedReason = errorMessage(error);
      await run.land({ step: 'failure', text: `${layer.name}：${failedReason}` });
      await run.land({ step: 'layer', layer: { ...rest, failed: true, failedReason } });
    }
  }
}

/** Brings a paid answer into the stack. The repair of the split picture is ordered only if a painter is given. */
export async function receiveAnswer(run: LayerRun, painter?: Painter): Promise<void> {
  const { arrival } = run.stack;
  if (!arrival) return receiveLate(run);
  const { wish, layers } = arrival;
  if (wish.mode === 'auto') await receiveLayers(run, layers);
  else await run.land({ step: 'pieces', wish, result: await cutPieces(run, layers, painter) });
}
