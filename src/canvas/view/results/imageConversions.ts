import { createNewNodeId } from '@/canvas/model/commands/ids';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { hasSeveralImages } from '@/canvas/model/nodeContent';
import { toAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { toast } from '@/kit/dialogs/toast';
import { platformHost } from '@/platform/platformHost';
import { askMediaJob } from '@/storage/media/hostJobs';
import { readPicture } from '@/storage/media/readPicture';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { commandNeighbours } from '../commands/neighbours';
import { addBesideSource, contentNode } from './besideSource';
import { madeFrom } from './derivedImages';

const log = createLog('NodeContextMenu');

export const panoramaNodeSize = { width: 340, height: 260 };

export async function addPanoramaOfImage(sourceNodeId: string, imageUrl: string): Promise<void> {
  try {
    const { thumbnail, ...source } = contentNode(sourceNodeId)?.data ?? {};
    const cover = hasSeveralImages(source) ? imageUrl : (thumbnail ?? imageUrl);
    const data = await commandNeighbours.createPanoramaNodeData?.(imageUrl, {
      cover,
      sourceNodeId,
      sourceType: 'image-node',
    });
    if (data)
      addBesideSource(sourceNodeId, data, { feature: 'VE720', size: panoramaNodeSize, select: false });
  } catch (error) {
    log.error('创建 VE720 节点失败:', error);
    toast.error('创建 VE720 节点失败');
  }
}

/** A film of three seconds that shows the picture. It stands beside it, unconnected. */
export async function convertImageToMp4(sourceNodeId: string, imageUrl: string): Promise<void> {
  if (!platformHost.capabilities.ffmpeg) return promptDesktopOnly('转 MP4');
  try {
    const rootPath = await resolveStorageRoot({ ensureDefault: true });
    if (!rootPath) return toast.warning('请先在设置中配置存储根路径');
    const picture = await readPicture(imageUrl);
    const imageData = new Uint8Array(await picture.arrayBuffer());
    const { outputPath } = await askMediaJob('imageToMp4', () => ({ imageData, duration: 3, rootPath }));
    const source = contentNode(sourceNodeId);
    const prompt = source?.data.prompt ?? '';
    const size = sizeLikeMediumOf(source) ?? { width: 300, height: 200 };
    const id = createNewNodeId();
    const film = { video: toAssetUrl(outputPath), localFilePath: outputPath };
    const isAdded = addBesideSource(
      sourceNodeId,
      { mode: 'VIDEO', ...madeFrom(source ? [source] : [], film, id), prompt, status: 'success' },
      { id, feature: '转MP4', size, fedBy: [], select: false },
    );
    if (isAdded) toast.success(`视频已生成：\n${outputPath}`);
    else toast.warning(`原图已不在画布上，视频只存为文件：\n${outputPath}`);
  } catch (error) {
    log.error('图片转 MP4 失败:', error);
    toast.failure('转换失败', error);
  }
}
