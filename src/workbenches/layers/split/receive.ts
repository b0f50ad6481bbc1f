import { withoutUndefined } from '@/canvas/model/nodeData';
import { mapWithLimit } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { runPixelJob } from '../pixels/runPixelJob';
import type { NativeLayer } from '../stack/records';
import type { LayerRun } from '../work/layerWork';
import { logRoute } from './diagnostics';
import { inpaintParentLayer } from './paintedSplit';
import { fetchResult, LatePictureError, readBitmap, storePicture } from './pictures';
import { layerOfAnswer, type SplitPiece, type SplitResult, splitParentOf } from './pieces';
import type { LayerSplitToolkit } from './toolkit';

const store = async (address: string) => storePicture(await fetchResult(address));

/** Each layer shows as soon as its picture is a file. */
async function receiveLayers(run: LayerRun, layers: readonly NativeLayer[]) {
  const done = run.stack.progress?.done ?? 0;
  const rest = layers.slice(done);
  /** They arrive side by side, and take their places in order. */
  let turn: Promise<void> = Promise.resolve();
  await mapWithLimit(rest, 3, async (layer, place) => {
    const index = done + place;
    const stored = store(layer.image).then(
      image => ({ image }),
      error => ({ image: '', error }),
    );
    const before = turn;
    turn = (async () => {
      const [result] = await Promise.all([stored, before]);
      const record = layerOfAnswer(layer, index, result.image);
      if ('error' in result) {
        const reason = errorMessage(result.error);
        await run.land({ step: 'failure', text: `${record.name}：${reason}` });
        const remoteImage = result.error instanceof LatePictureError ? layer.image : undefined;
        const failed = { failed: true, failedReason: reason, remoteImage } as const;
        await run.land({ step: 'layer', layer: withoutUndefined({ ...record, ...failed }) });
      } else await run.land({ step: 'layer', layer: record });
    })();
    await turn;
  });
}

type Painter = Pick<LayerSplitToolkit, 'generateImage'>;

/** The pieces of one split, and what is left of the picture that they were in. */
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
  const pictures = await mapWithLimit(layers, 3, ({ image }) => fetchResult(image));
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
    const pieces = await Promise.all(
      others.map(async ({ name, description, bbox }, index) => ({
        name,
        description,
        bbox,
        image: await storePicture(cut[index] as Blob),
      })),
    );
    // The model paints a white ground under a layer with transparency.
    if (isTransparent) logRoute('native', `按需拆层「${label}」输入带透明通道——弃模型白底图，父层本地挖洞`);
    const left = isTransparent
      ? await punch(others.map(({ bbox }, index) => ({ bbox, picture: cut[index] as Blob })))
      : { parentImage: await storePicture(pictures[0]) };
    return { pieces, ...left };
  }

  const cutout = pictures[0] && (await runPixelJob('cropToVisible', { picture: pictures[0] }));
  if (!cutout) {
    logRoute('native', `按需拆层「${label}」原生只回 1 张且无透明内容，视为没拆开`);
    throw new Error('模型没有拆出图层。请调整框选范围或稍后重试');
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
      // The element is paid for and stays.
      await run.land({ step: 'failure', text: `挖空补全失败：${errorMessage(error)}` });
    },
  );
  return {
    pieces: [piece],
    ...(repaired ? { parentImage: await storePicture(repaired) } : await punch([cutout])),
  };
}

/** Fills the places of layers whose pictures didn't come the first time. */
async function receiveLate(run: LayerRun) {
  for (const layer of run.stack.layers) {
    if (!layer.remoteImage) continue;
    const { failed: _, failedReason: _reason, remoteImage, ...rest } = layer;
    try {
      await run.land({ step: 'layer', layer: { ...rest, image: await store(remoteImage) } });
    } catch (error) {
      const failedReason = errorMessage(error);
      await run.land({ step: 'failure', text: `${layer.name}：${failedReason}` });
      if (error instanceof LatePictureError) continue;
      await run.land({ step: 'layer', layer: { ...rest, failed: true, failedReason } });
    }
  }
}

/** Brings a paid answer into the stack. Without a painter nothing more is ordered. */
export async function receiveAnswer(run: LayerRun, painter?: Painter): Promise<void> {
  const { arrival } = run.stack;
  if (!arrival) return receiveLate(run);
  const { wish, layers } = arrival;
  if (wish.mode === 'auto') await receiveLayers(run, layers);
  else await run.land({ step: 'pieces', wish, result: await cutPieces(run, layers, painter) });
}
