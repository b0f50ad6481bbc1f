import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { startUnasked } from '@/canvas/model/commands/unasked';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import { nameFromFileName, titleToNodeName, uniqueNodeName } from '@/canvas/model/nodeNames';
import { openDocument } from '@/canvas/model/openDocument';
import { tagOriginalityChannel } from '@/canvas/model/originality/nodeOriginality';
import { placeInView } from '@/canvas/model/placement/placeInView';
import type { CanvasNodeData } from '@/canvas/model/records';
import { toAssetUrl } from '@/common/assetUrl';
import { isUsableText } from '@/common/texts';
import { platformHost } from '@/platform/platformHost';
import { currentProject } from '@/projects/open/openProject';
import { assetManager } from '@/storage/services';
import { resolveStorageRoot } from '@/storage/storageRoot';
import { findCommandNode, invalid, isIntegerIn, readNearNodeId } from './args';
import { CanvasCommandError, type CommandHandler } from './records';

const imageExtensions = new Map([
  ['image/png', 'png'],
  ['image/jpeg', 'jpg'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
]);

/** Puts a node where the user sees it, connected from the given sources. */
export function placeAgentNode(
  data: CanvasNodeData,
  anchorId?: string,
  sourceIds: readonly string[] = [],
): string {
  const position = startUnasked(() => placeInView({ anchorId, block: newNodeSize }));
  const nodeId = onNodeDrop('UNIVERSAL', position, data, sourceIds);
  if (!nodeId) throw new Error('onNodeDrop 未返回节点 id');
  return nodeId;
}

const named = (name: string) => (name ? { name: uniqueNodeName(name, openDocument.nodes) } : {});

export const addText: CommandHandler = args => {
  const { text, title = '' } = args;
  if (!isUsableText(text)) throw invalid('text 不能为空');
  if (text.length > 5000) throw invalid('text 最多 5000 字');
  const nearNodeId = readNearNodeId(args);
  if (typeof title !== 'string' || title.length > 40) throw invalid('title 必须是不超过 40 字的字符串');
  if (nearNodeId) findCommandNode(nearNodeId);
  const name = named(titleToNodeName(title));
  const nodeId = placeAgentNode(
    { mode: 'TEXT', prompt: expandCapsules(text), status: 'success', textOrigin: 'ai', ...name },
    nearNodeId,
  );
  return { nodeId, ...name };
};

/** The stored copy of a file. A picture that is stored already isn't copied again. */
async function importImage(sourcePath: string, extension: string, projectId: string) {
  const { media, capabilities } = platformHost;
  if (!capabilities.localFiles || !media.hashFile || !media.copyFileToProject)
    throw new Error('当前环境不能导入本地图片');
  const hashed = await media.hashFile(sourcePath);
  if (!hashed.success) throw new Error(`读取聊天图片失败：${hashed.error || '未知错误'}`);
  const { hash } = hashed;
  const known = await assetManager.findByHash(hash);
  if (known && (await media.checkFileExists(known.filePath))) return { hash, filePath: known.filePath };
  const rootPath = await resolveStorageRoot({ ensureDefault: true });
  const copy = await media.copyFileToProject({
    projectId,
    sourcePath,
    filename: `${hash}.${extension}`,
    rootPath,
  });
  if (!copy.success) throw new Error(`图片复制进项目失败：${copy.error || '未知错误'}`);
  return { hash, filePath: copy.path };
}

/** The host has made sure that the file is one of the chat's attachments. */
export const addImage: CommandHandler = async (args, { projectId }) => {
  const { localPath, mediaType, bytes, name = '' } = args;
  const extension = typeof mediaType === 'string' && imageExtensions.get(mediaType);
  if (!isUsableText(localPath)) throw invalid('localPath 必须是非空字符串');
  if (!extension) throw invalid('mediaType 只支持 png / jpeg / webp / gif');
  if (!isIntegerIn(bytes, 1, Number.MAX_SAFE_INTEGER)) throw invalid('bytes 必须是正整数');
  if (typeof name !== 'string') throw invalid('name 必须是字符串');
  const nearNodeId = readNearNodeId(args);
  if (nearNodeId) findCommandNode(nearNodeId);

  const { hash, filePath } = await importImage(localPath, extension, projectId);
  if (currentProject()?.id !== projectId)
    throw new CanvasCommandError('CANVAS_NOT_READY', '用户已离开原项目，图片未添加');
  await assetManager.createOrGetAsset(filePath, hash, bytes, mediaType);
  const fileName = name || `聊天图片.${extension}`;
  const data = {
    image: toAssetUrl(filePath),
    fileName,
    localFilePath: filePath,
    hash,
    ...named(nameFromFileName(fileName)),
  };
  return { nodeId: placeAgentNode(tagOriginalityChannel('upload', { mode: 'IMAGE', ...data }), nearNodeId) };
};
