import { toAssetUrl } from '@/common/assetUrl';
import type { KouboComposeRequest } from '@/common/bridge/kouboApi';
import { platformHost } from '@/platform/platformHost';
import { askMediaJob } from '@/storage/media/hostJobs';
import { filmSound } from '../model/filmSound';
import type { KouboOverlay, KouboState } from '../records';
import { type KouboRun, runKouboStage } from './runner';
import { type KouboServices, kouboServices } from './services';

/** The files that a film is composed of. */
interface ComposedFiles {
  videoPath: string;
  /** The files of the overlays, in their order. */
  overlays: { filePath: string; isImage: boolean }[];
}

export function buildKouboComposeRequest(
  nodeId: string,
  state: KouboState,
  { videoPath, overlays }: ComposedFiles,
): Omit<KouboComposeRequest, 'rootPath'> {
  const { materials, params } = state;
  const { voice, subtitle } = filmSound(state);
  return {
    nodeId,
    videoPath,
    overlays: overlays.flatMap((file, index) => {
      const overlay = materials.overlays[index];
      if (!overlay) return [];
      const { start, end, x, y, width, height, opacity } = overlay;
      return [{ ...file, start, end, x, y, width, height, opacity }];
    }),
    subtitles: subtitle?.segments ?? [],
    ...params.final,
    audioSec: voice?.durationSec ?? 0,
  };
}

type FinalServices = Pick<KouboServices, 'keep'> & {
  /** Answers the film's file. */
  compose(request: Omit<KouboComposeRequest, 'rootPath'>, signal: AbortSignal): Promise<string>;
};

const finalServices: FinalServices = {
  ...kouboServices,
  async compose(request, signal) {
    const cancel = () => void platformHost.process.cancelKouboCompose(request.nodeId);
    signal.addEventListener('abort', cancel);
    try {
      const withRoot = (rootPath: string) => ({ ...request, rootPath });
      return (await askMediaJob('composeKoubo', withRoot, { signal })).outputPath;
    } finally {
      signal.removeEventListener('abort', cancel);
    }
  },
};

/** Composes the finished film on this machine. */
export function runKouboFinalStage(
  { state, ...run }: KouboRun,
  { keep, compose }: FinalServices = finalServices,
): Promise<void> {
  async function fileOf({ id, kind, image, videoUrl }: KouboOverlay) {
    const source = kind === 'image' ? image : videoUrl;
    if (!source) throw new Error(`画中画 ${id} 没有素材`);
    return { filePath: await keep(source, kind), isImage: kind === 'image' };
  }
  return runKouboStage('final', { state, ...run }, async () => {
    const { videoUrl } = state.stages.avatar.output ?? {};
    if (!videoUrl) throw new Error('尚未生成数字人视频，无法合成成片');
    const videoPath = await keep(videoUrl, 'video');
    const overlays = await Promise.all(state.materials.overlays.map(fileOf));
    return {
      videoUrl: toAssetUrl(
        await compose(buildKouboComposeRequest(run.place.id, state, { videoPath, overlays }), run.signal),
      ),
    };
  });
}
