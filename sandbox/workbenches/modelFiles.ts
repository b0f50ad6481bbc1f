import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { SandboxContext } from '../context';
import { serveFile } from '../largeFile';

/** A field of a protocol buffer: numbers, texts and nested messages. */
function field(number: number, value: number | string | Buffer): Buffer {
  const varint = (left: number): number[] =>
    left < 128 ? [left] : [(left & 127) | 128, ...varint(Math.floor(left / 128))];
  if (typeof value === 'number') return Buffer.from([...varint(number * 8), ...varint(value)]);
  const bytes = Buffer.from(value);
  return Buffer.concat([Buffer.from([...varint(number * 8 + 2), ...varint(bytes.length)]), bytes]);
}
const message = (...fields: Buffer[]) => Buffer.concat(fields);

const ints = (name: string, values: number[]) =>
  field(5, message(field(1, name), ...values.map(value => field(8, value)), field(20, 7)));

const tensorInfo = (name: string, channels: number) => {
  const sides = [field(1, 1), field(1, channels), field(2, 'height'), field(2, 'width')];
  const shape = message(...sides.map(side => field(1, side)));
  return message(field(1, name), field(2, field(1, message(field(1, 1), field(2, shape)))));
};

/** Takes what is bright for near: grey, and a little blurred. */
function makeDepthModel(): Buffer {
  const weights = Buffer.from(new Float32Array([0.3, 0.59, 0.11]).buffer);
  const grey = message(
    ...[field(1, 'pixel_values'), field(1, 'weights'), field(2, 'grey'), field(4, 'Conv')],
    ints('kernel_shape', [1, 1]),
  );
  const blur = message(
    ...[field(1, 'grey'), field(2, 'predicted_depth'), field(4, 'AveragePool')],
    ...[ints('kernel_shape', [5, 5]), ints('pads', [2, 2, 2, 2])],
  );
  const tensor = message(
    ...[1, 3, 1, 1].map(side => field(1, side)),
    ...[field(2, 1), field(8, 'weights'), field(9, weights)],
  );
  const graph = message(
    ...[field(1, grey), field(1, blur), field(2, 'depth'), field(5, tensor)],
    ...[field(11, tensorInfo('pixel_values', 3)), field(12, tensorInfo('predicted_depth', 1))],
  );
  return message(field(1, 8), field(7, graph), field(8, message(field(1, ''), field(2, 13))));
}

export const depthModel = makeDepthModel();

export const depthModelFacts = {
  sha256: createHash('sha256').update(depthModel).digest('hex'),
  sizeBytes: depthModel.length,
};

/** The files of the models that run on the user's machine. */
export function addModelFileRoutes({ router }: SandboxContext): void {
  router.on('GET /model-files/runtime.wasm', request => {
    const path = createRequire(import.meta.url).resolve('onnxruntime-web/ort-wasm-simd-threaded.wasm');
    return serveFile(readFileSync(path), request);
  });
  router.on('GET /model-files/depth.onnx', request => serveFile(depthModel, request));
}
