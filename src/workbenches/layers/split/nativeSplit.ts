/*
 * Asks a model at the gateway to take a picture apart, and turns its loosely shaped reply into
 * layers ordered from the lowest up. The reply is read inside the logged exchange, so one that
 * carries an error already throws there; an empty list is refused afterwards. No picture is stored
 * here: the layers still hold the addresses or data URLs that the model gave.
 */
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { usableText } from '@/common/texts';
import { type Payment, postPaid } from '@/models/transport/gateway';
import type { PixelSize } from '@/storage/media/naturalSize';
import type { NativeLayer } from '../stack/records';
import { readAnswerBox } from './boxes';
import { describeImageForLog, logExchange } from './diagnostics';

const log = createLog('layerSplit');

/** Thrown when the gateway has answered with a refusal. */
class SplitRefusal extends Error {
  override name = 'SplitRefusal';
  readonly status = 400;
}

/**
 * An address wins over inline data. Inline data without a "data:" prefix is taken to be PNG.
 */
function readPicture({ url, b64_json: base64 }: Record<string, unknown>): string | undefined {
  const data = usableText(base64);
  return usableText(url) ?? (data && (data.startsWith('data:') ? data : `data:image/png;base64,${data}`));
}

/**
 * Number('') is 0, so a blank string would pass for depth 0. It becomes NaN instead, as do null
 * and undefined: '1' gives 1, and ' ' gives undefined.
 */
function readDepth(value: unknown): number | undefined {
  const depth = typeof value === 'string' && value.trim() === '' ? Number.NaN : Number(value ?? Number.NaN);
  return Number.isFinite(depth) ? depth : undefined;
}

/** The layers of an answer, the lowest first. Throws the answer's message when it has no layers. */
export function readNativeAnswer(reply: unknown, sentSize: PixelSize): NativeLayer[] {
  const { error, data } = isRecord(reply) ? reply : {};
  // An error wins even if layers came along with it. A reply that isn't a record has neither, and
  // gives an empty list.
  if (typeof error === 'string') throw new SplitRefusal(error);
  if (error) throw new SplitRefusal((isRecord(error) && usableText(error.message)) || '上游返回未知错误');
  const layers = (Array.isArray(data) ? data : []).filter(isRecord).flatMap(item => {
    const image = readPicture(item);
    if (!image) return [];
    const layer: NativeLayer = { image };
    const name = usableText(item.name);
    const description = usableText(item.description);
    const zIndex = readDepth(item.z_index);
    const bbox = readAnswerBox(item.bounding_box, sentSize);
    if (name) layer.name = name.trim();
    if (description) layer.description = description;
    if (zIndex !== undefined) layer.zIndex = zIndex;
    if (bbox) layer.bbox = bbox;
    return layer;
  });
  // Layers without a depth go on top. Infinity minus Infinity is NaN, so equal depths are caught
  // first and answer 0, which keeps them in reply order: depths 3, none, '1', 1 come out as '1',
  // 1, 3, none.
  const depthOf = ({ zIndex = Number.POSITIVE_INFINITY }: NativeLayer) => zIndex;
  return layers.sort((a, b) => (depthOf(a) === depthOf(b) ? 0 : depthOf(a) - depthOf(b)));
}

interface DecompositionRequest {
  /** The model's name at the gateway. */
  model: string;
  payment: Payment & { apiEndpoint: string };
  /** The picture as a data URL. */
  image: string;
  prompt?: string;
  /** The size of the layers: "1K" or "2K". */
  size: string;
  sentSize: PixelSize;
}

/** Has the model take one picture apart. Each call is an order and is paid for. */
export async function requestNativeLayerDecomposition(request: DecompositionRequest): Promise<NativeLayer[]> {
  const { model, payment, image, prompt, size, sentSize } = request;
  const body = {
    model,
    image,
    layer_decomposition: true,
    response_format: 'url',
    watermark: false,
    ...(prompt?.trim() && { prompt: prompt.trim() }),
    size,
  };
  // Trailing slashes of the endpoint are cut off, since the path brings its own.
  const layers = await logExchange(
    '原生分层',
    body,
    async () =>
      readNativeAnswer(
        await postPaid(`${payment.apiEndpoint.replace(/\/+$/, '')}/v1/images/generations`, payment, body),
        sentSize,
      ),
    answer => `${answer.length} 层`,
  );
  if (layers.length === 0) throw new SplitRefusal('模型没有返回图层，请稍后重试');
  const lines = layers.map(
    (layer, index) =>
      `  ${index} z=${layer.zIndex ?? '—'} ${layer.name ?? '—'} ${layer.bbox?.join(',') ?? '—'} ${layer.description ?? '—'} ${describeImageForLog(layer.image)}`,
  );
  log.info(`原生分层解析出 ${layers.length} 层：\n${lines.join('\n')}`);
  return layers;
}
