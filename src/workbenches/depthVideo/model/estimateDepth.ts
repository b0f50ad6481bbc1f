import { modelFilePaths } from '@/common/bridge/depthVideoApi';
import { holdWorker } from '../../recognition/heldWorker';

export interface DepthRequest {
  png: Uint8Array<ArrayBuffer>;
  runtimeUrl: string;
  modelUrl: string;
}

/** Relative depths, row by row. */
export interface DepthMap {
  width: number;
  height: number;
  data: Float32Array;
}

export interface DepthEstimator {
  estimate(png: Uint8Array): Promise<DepthMap>;
  dispose(): void;
}

/** Estimates how far away everything in a picture is, in a worker that keeps the model. */
export function createDepthEstimator(): DepthEstimator {
  const worker = holdWorker<DepthRequest, DepthMap>(
    () => new Worker(new URL('./depth.worker.ts', import.meta.url), { type: 'module' }),
  );
  const runtimeUrl = new URL(modelFilePaths.runtime, location.href).href;
  const modelUrl = new URL(modelFilePaths.depth, location.href).href;
  return {
    estimate(bytes) {
      const png = new Uint8Array(bytes);
      return worker.run({ png, runtimeUrl, modelUrl }, [png.buffer]);
    },
    dispose: worker.stop,
  };
}
