/*
 * Turns the installation's settings into descriptions of downloadable model files, and answers
 * page requests for those files. Both halves build a set with the same function, so a request
 * reads the folder that a download of that description fills. Nothing is downloaded here: a file
 * is served only once its set's ready marker exists.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { modelFilePaths } from '@/common/bridge/depthVideoApi';
import type { HostServices } from '../../services';
import type { PageSource } from '../../shell/server/pageFiles';
import { isSetReady, type ModelFileSetOptions } from './modelFileSet';

/** The runtime that the pages were built with: the build reads it from the package. */
declare const __MODEL_RUNTIME__: { sha256: string; sizeBytes: number };

const fileNames = { runtime: 'runtime.wasm', depth: 'depth.onnx' };

type Places = { paths: { userData: string } } & Pick<HostServices, 'installation'>;

/** The sets that this installation offers. */
export function modelSetsOf({ paths: { userData }, installation }: Places): {
  runtime?: ModelFileSetOptions;
  depth?: ModelFileSetOptions;
} {
  const { modelRuntime: url, depthModel } = installation;
  // The version is the first 16 characters of the file's hash, so a changed file gets a new
  // folder, which isn't ready until its own download ends.
  const setOf = (
    folder: string,
    path: string,
    artifact: { url: string; sha256: string; sizeBytes: number },
  ) => ({
    rootDir: join(userData, folder),
    version: artifact.sha256.slice(0, 16),
    files: [{ path, ...artifact }],
  });
  // Spreading a falsy value adds no key. The `typeof` matters: reading an undeclared name directly
  // would throw a ReferenceError.
  return {
    ...(url &&
      typeof __MODEL_RUNTIME__ !== 'undefined' && {
        runtime: setOf('ai-models', fileNames.runtime, { url, ...__MODEL_RUNTIME__ }),
      }),
    ...(depthModel && { depth: setOf('depth-models', fileNames.depth, depthModel) }),
  };
}

/** The pages with the model files that have been downloaded, on the same origin. */
export function withModelFiles(pages: PageSource, places: Places): PageSource {
  return async request => {
    const name = (['runtime', 'depth'] as const).find(each => modelFilePaths[each] === request.url);
    if (!name) return pages(request);
    const set = modelSetsOf(places)[name];
    // A model's address never falls through to `pages`.
    if (!set || !isSetReady(set)) return undefined;
    const type = name === 'runtime' ? 'application/wasm' : 'application/octet-stream';
    const body = await readFile(join(set.rootDir, set.version, fileNames[name]));
    return { body, headers: { 'Content-Type': type, 'Cache-Control': 'no-cache' } };
  };
}
