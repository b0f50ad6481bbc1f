import { loadOnce } from '@/common/async';
import { answerWorkerJobs } from '@/common/workerJob';
import type { FractionRect } from '@/storage/media/pixels/geometry';
import { takePicture } from '@/storage/media/pixels/lentPicture';
import { openPixelCanvas } from '@/storage/media/pixels/pixelCanvas';
import plainWasm from '/node_modules/@tensorflow/tfjs-backend-wasm/dist/tfjs-backend-wasm.wasm?url';
import simdWasm from '/node_modules/@tensorflow/tfjs-backend-wasm/dist/tfjs-backend-wasm-simd.wasm?url';
import { Human, type HumanConfig } from '/node_modules/@vladmandic/human/dist/human.esm.js';
import faceWeights from '/node_modules/@vladmandic/human/models/blazeface.bin?url';
import faceModel from '/node_modules/@vladmandic/human/models/blazeface.json?url';
import objectWeights from '/node_modules/@vladmandic/human/models/centernet.bin?url';
import objectModel from '/node_modules/@vladmandic/human/models/centernet.json?url';
import {
  type DetectedFace,
  type DetectedKind,
  type DetectedObject,
  type DetectionRequest,
  type DetectionResult,
  notLoaded,
  searchEdge,
} from './detection';

const files: Record<string, string> = {
  'blazeface.json': faceModel,
  'blazeface.bin': faceWeights,
  'centernet.json': objectModel,
  'centernet.bin': objectWeights,
};

// The library requests its models by names of its own, which lead to the studio's files here.
const fetchFile = globalThis.fetch;
globalThis.fetch = (input, init) => {
  const name =
    String(input instanceof Request ? input.url : input)
      .split('/')
      .at(-1) ?? '';
  return fetchFile(files[name] ?? input, init);
};

// The library would also examine the graphics card, which takes seconds on machines without one.
Object.defineProperty(navigator, 'gpu', { value: undefined });
const { getContext } = OffscreenCanvas.prototype;
OffscreenCanvas.prototype.getContext = function (this: OffscreenCanvas, kind: string, options?: object) {
  return kind === '2d' ? getContext.call(this, '2d', options) : null;
} as typeof getContext;

// With shared memory, the library would start threads from its own source text, which doesn't work in this build.
Object.defineProperty(globalThis, 'SharedArrayBuffer', { value: undefined });

const wasmFiles = {
  'tfjs-backend-wasm.wasm': plainWasm,
  'tfjs-backend-wasm-simd.wasm': simdWasm,
  // The library also insists on a file for threads.
  'tfjs-backend-wasm-threaded-simd.wasm': simdWasm,
};

const off = { enabled: false };

const common: Partial<HumanConfig> = {
  backend: 'wasm',
  wasmPath: wasmFiles,
  modelBasePath: `${globalThis.location.origin}/`,
  cacheModels: false,
  skipAllowed: false,
  cacheSensitivity: 0,
  debug: false,
  filter: { ...off, equalization: false },
  gesture: off,
  body: off,
  hand: off,
  segmentation: off,
};

const configs: Record<DetectionRequest['find'], Partial<HumanConfig>> = {
  faces: {
    ...common,
    object: off,
    face: {
      enabled: true,
      detector: {
        modelPath: 'blazeface.json',
        maxDetected: 50,
        minConfidence: 0.6,
        rotation: false,
        scale: 1.1,
      },
      mesh: off,
      iris: off,
      emotion: off,
      description: off,
      antispoof: off,
      liveness: off,
    },
  },
  objects: {
    ...common,
    face: off,
    object: {
      enabled: true,
      modelPath: 'centernet.json',
      maxDetected: 50,
      minConfidence: 0.3,
      iouThreshold: 0.4,
    },
  },
};

const detectors = new Map<DetectionRequest['find'], Promise<Human>>();

async function load(find: DetectionRequest['find']): Promise<Human> {
  const human = new Human(configs[find]);
  await human.load();
  // The library only logs a model that it couldn't load, and then never finds anything.
  const name = find === 'faces' ? 'blazeface' : 'centernet';
  if (!human.models.loaded().includes(name)) throw new Error(`${name} ${notLoaded}`);
  // The first search takes several times as long as the next.
  await human.detect(new ImageData(64, 64));
  return human;
}

/** The window in the upper left of a square, since the models stretch what they get. */
function drawWindow(picture: ImageBitmap, { left, top, width, height }: FractionRect) {
  const [w, h] = [picture.width * width, picture.height * height];
  const scale = Math.min(1, searchEdge / Math.max(w, h));
  const side = Math.max(1, Math.round(Math.max(w, h) * scale));
  const context = openPixelCanvas({ width: side, height: side });
  context.drawImage(picture, left * picture.width, top * picture.height, w, h, 0, 0, w * scale, h * scale);
  return { pixels: context.getImageData(0, 0, side, side), x: side / (w * scale), y: side / (h * scale) };
}

async function findIn(human: Human, find: DetectedKind, picture: ImageBitmap, windows: FractionRect[]) {
  const found: DetectionResult = [];
  for (const window of windows) {
    const { pixels, x, y } = drawWindow(picture, window);
    const toRect = ([left, top, width, height]: number[]) => ({
      left: (left ?? 0) * x,
      top: (top ?? 0) * y,
      width: (width ?? 0) * x,
      height: (height ?? 0) * y,
    });
    const { face, object } = await human.detect(pixels);
    const faces = face.map((each): DetectedFace => {
      const nose = each.annotations.nose?.[0];
      return {
        box: toRect(each.boxRaw),
        score: each.boxScore,
        noseTipX: nose && (nose[0] / pixels.width) * x,
      };
    });
    const objects = object.map(
      (each): DetectedObject => ({ box: toRect(each.boxRaw), score: each.score, label: each.label }),
    );
    found.push(find === 'faces' ? faces : objects);
  }
  return found;
}

answerWorkerJobs<DetectionRequest, DetectionResult>(async ({ find, search }) => {
  const picture = search && (await takePicture(search.picture));
  try {
    const human = await loadOnce(detectors, find, () => load(find));
    return { result: picture ? await findIn(human, find, picture, search.windows) : [] };
  } finally {
    picture?.close();
  }
});
