import { withTimeout } from '@/common/async';
import { modelFilePaths } from '@/common/bridge/depthVideoApi';
import { failedAt } from '@/common/errors';
import { type HeldWorker, holdWorker } from '@/common/heldWorker';

/** A request to the worker: first the model, then one frame after the other. */
export type DepthRequest = { runtimeUrl: string; modelUrl: string } | { png: Uint8Array<ArrayBuffer> };

/** The relative depths of a picture, row by row. */
export interface DepthMap {
  width: number;
  height: number;
  data: Float32Array;
}

export interface DepthEstimator {
  estimate(png: Uint8Array): Promise<DepthMap>;
  dispose(): void;
}

const loadMs = 120_000;

const startWorker = () =>
  holdWorker<DepthRequest, DepthMap>(
    () => new Worker(new URL('./depth.worker.ts', import.meta.url), { type: 'module' }),
  );

/**
 * Creates an estimator for the depth of pictures, in a worker that keeps the model. Resolves when the model has loaded.
 */
export async function createDepthEstimator(
  worker: HeldWorker<DepthRequest, DepthMap> = startWorker(),
): Promise<DepthEstimator> {
  const runtimeUrl = new URL(modelFilePaths.runtime, location.href).href;
  const modelUrl = new URL(modelFilePaths.depth, location.href).href;
  const loading = worker.run({ runtimeUrl, modelUrl }).catch(error => {
    throw failedAt('深度识别组件加载失败', error);
  });
  try {
    await withTimeout(loading, loadMs, '深度识别组件加载超时');
  } catch (error) {
    worker.stop();
    throw error;
  }
  return {
    estimate(bytes) {
      const png = new Uint8Array(bytes);
      return worker.run({ png }, [png.buffer]);
    },
    dispose: worker.stop,
  };
}
