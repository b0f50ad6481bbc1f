import { env, InferenceSession, Tensor } from 'onnxruntime-web/wasm';
import { answerWorkerJobs } from '@/common/workerJob';
import type { DepthMap, DepthRequest } from './estimateDepth';

/** The side of the model's patches: the picture's sides must be multiples of it. */
const patch = 14;
/** The mean colour of the pictures that the model was trained with. */
const mean = [0.485, 0.456, 0.406];
const deviation = [0.229, 0.224, 0.225];

let session: InferenceSession | undefined;

function load(runtimeUrl: string, modelUrl: string): Promise<InferenceSession> {
  env.wasm.wasmPaths = { wasm: runtimeUrl };
  // Threads need shared memory, which the studio's own window has and other browsers don't.
  const canShare = typeof SharedArrayBuffer !== 'undefined';
  env.wasm.numThreads = canShare ? Math.min(4, Math.ceil(navigator.hardwareConcurrency / 2)) : 1;
  return InferenceSession.create(modelUrl, { executionProviders: ['wasm'] });
}

async function readPixels(png: Uint8Array<ArrayBuffer>): Promise<Tensor> {
  const bitmap = await createImageBitmap(new Blob([png], { type: 'image/png' }));
  const [width, height] = [bitmap.width, bitmap.height].map(side =>
    Math.max(patch, Math.round(side / patch) * patch),
  ) as [number, number];
  const context = new OffscreenCanvas(width, height).getContext('2d');
  if (!context) throw new Error('OffscreenCanvas 2d context 不可用');
  context.drawImage(bitmap, 0, 0, width, height);
  bitmap.close();
  const { data } = context.getImageData(0, 0, width, height);
  const size = width * height;
  const values = new Float32Array(3 * size);
  for (let channel = 0; channel < 3; channel++) {
    const [middle = 0, spread = 1] = [mean[channel], deviation[channel]];
    for (let at = 0; at < size; at++)
      values[channel * size + at] = ((data[at * 4 + channel] ?? 0) / 255 - middle) / spread;
  }
  return new Tensor('float32', values, [1, 3, height, width]);
}

async function estimate(request: DepthRequest) {
  if ('modelUrl' in request) {
    session = await load(request.runtimeUrl, request.modelUrl);
    return { result: undefined };
  }
  if (!session) throw new Error('深度识别组件尚未加载');
  const [input = 'pixel_values'] = session.inputNames;
  const [output = 'predicted_depth'] = session.outputNames;
  const depth = (await session.run({ [input]: await readPixels(request.png) }))[output];
  if (!depth) throw new Error('没有深度结果');
  const [height = 1, width = 1] = depth.dims.slice(-2);
  const data = Float32Array.from((await depth.getData()) as Float32Array);
  depth.dispose();
  return { result: { width, height, data }, transfer: [data.buffer] };
}

// The runtime's threads also load this file, but get other messages.
if (!self.name.startsWith('em-pthread')) answerWorkerJobs<DepthRequest, DepthMap | undefined>(estimate);
