import { type AutoNameParts, autoNameSource, buildAutoName } from '@/canvas/model/commands/autoName';
import { createImageNodeFromFrame } from '@/canvas/model/commands/frameCapture';
import { createNewNodeId } from '@/canvas/model/commands/ids';
import { sizeLikeMediumOf } from '@/canvas/model/mediaSize';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { undoRouter } from '@/canvas/model/openHistory';
import { originalityFromSources } from '@/canvas/model/originality/nodeOriginality';
import { revealFinished } from '@/canvas/model/placement/placeInView';
import { isCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNodeData, ContentNode, Size } from '@/canvas/model/records';
import { readTemplateProvenance } from '@/canvas/model/templateProvenance';
import { toAssetUrl } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { currentProject, leftOriginProject } from '@/projects/open/openProject';
import { updateNodeData } from '@/projects/services';
import { persistImage, persistImageBlob } from '@/storage/assets/persistImage';
import { addBesideSource, contentNode } from './besideSource';
import { failNode, settleNode, storePictureOf } from './pendingNodes';

const log = createLog('canvas');

/** An address, or the picture itself while it has none. */
export type ResultImage = string | Blob;

export const saveFailedText = '图片保存失败，请重试';

const projectId = () => currentProject()?.id ?? '';

const isUsable = (image: unknown) =>
  image instanceof Blob ? image.size > 0 : typeof image === 'string' && image !== '';

/** Names a picture that was made of others, and tells which. */
export function buildDerivedImageData(
  sources: readonly ContentNode[],
  { suffix, ...name }: Omit<AutoNameParts, 'source'> & { suffix: string },
): CanvasNodeData {
  const first = sources[0]?.data;
  const template = sources.map(({ data }) => readTemplateProvenance(data)).find(Boolean);
  return withoutUndefined({
    mode: 'IMAGE',
    image: '',
    label: [first?.name || '图片', suffix].filter(Boolean).join(' - '),
    autoName: buildAutoName({ ...name, source: autoNameSource(first) }),
    refNodeIds: sources.map(({ id }) => id),
    ...(template && { fromTemplate: true, ...template }),
  });
}

/** The medium's fields with the record of what it was made from. */
export function madeFrom(
  sources: readonly ContentNode[],
  media: CanvasNodeData,
  nodeId: string,
): CanvasNodeData {
  return { ...media, originality: originalityFromSources(sources, media, nodeId) ?? undefined };
}

/** A node that shows a data address gets a file in its place. It keeps the address when that fails. */
async function moveIntoFile(nodeId: string, image: string, baseName: string, failure: string) {
  if (!image.startsWith('data:')) return;
  try {
    const path = await persistImage(projectId(), image, baseName);
    const isStillShown = contentNode(nodeId)?.data.image === image;
    if (path && isStillShown) updateNodeData(nodeId, { image: toAssetUrl(path), localFilePath: path });
  } catch (error) {
    log.error(failure, error);
  }
}

export interface DerivedImage {
  sourceNodeId: string;
  image: ResultImage;
  suffix: string;
  feature: string;
  /** Names the file when the source has no name. */
  baseName: string;
  /** The nodes whose pictures went into this one; the source when left out. */
  lineageSourceIds?: readonly string[];
  /** The node's size; in the shape of the source's medium when left out. */
  size?: Size;
  data?: CanvasNodeData;
  /** The node's message when the picture couldn't be saved. */
  failedText?: string;
  /** Called when a picture that was given as bytes has been saved or has failed to be. */
  onSaved?(isSaved: boolean): void;
}

/** Adds a node for a picture that a tool has made, as one undo step. Answers its id at once: it is saved meanwhile. */
export function addDerivedImageResult(result: DerivedImage): string | undefined {
  const { sourceNodeId, image, suffix, feature, lineageSourceIds = [], onSaved } = result;
  const source = contentNode(sourceNodeId);
  if (!source || !isUsable(image)) return undefined;
  const lineage = [...new Set(lineageSourceIds)].flatMap(id => contentNode(id) ?? []);
  const sources = lineage.length > 0 ? lineage : [source];
  const baseName = source.data.name || result.baseName;
  const size = result.size ?? sizeLikeMediumOf(source);
  const id = createNewNodeId();
  const content: CanvasNodeData =
    typeof image === 'string'
      ? madeFrom(sources, { image }, id)
      : { status: 'loading', loadingStartedAt: Date.now(), importKind: 'derive' };
  const data = { ...buildDerivedImageData(sources, { suffix, feature }), ...result.data, ...content };
  if (!addBesideSource(sourceNodeId, data, { id, feature, size, fedBy: data.refNodeIds })) return undefined;

  if (typeof image === 'string') void moveIntoFile(id, image, baseName, `保存派生图片失败 ${suffix}`);
  else {
    storePictureOf(id, image, { projectId: projectId(), baseName }).then(
      saved => {
        settleNode(id, madeFrom(sources, { ...saved }, id));
        onSaved?.(true);
      },
      error => {
        log.error('保存派生图片失败', suffix, error);
        failNode(id, result.failedText ?? saveFailedText);
        onSaved?.(false);
      },
    );
  }
  return id;
}

/** Adds an editor's picture, and answers once it is saved: until then the editor has the only other copy. */
export const keepDerivedImage = (result: DerivedImage): Promise<boolean> =>
  new Promise(resolve => {
    function onSaved(isSaved: boolean) {
      if (!isSaved) toast.error(saveFailedText);
      resolve(isSaved);
    }
    const id = addDerivedImageResult({ ...result, onSaved });
    if (id) revealFinished(id);
    if (!id || typeof result.image === 'string') resolve(id !== undefined);
  });

/** A sketch is drawn into its own node. False when it couldn't be. */
export async function writeSketch(nodeId: string, image: ResultImage): Promise<boolean> {
  if (!contentNode(nodeId) || !isUsable(image) || isCanvasReadonly()) return false;
  const originId = currentProject()?.id;
  try {
    const saved =
      typeof image === 'string'
        ? { image }
        : await persistImageBlob(image, { projectId: projectId(), baseName: '草图' });
    if (leftOriginProject(originId) || !contentNode(nodeId)) throw new Error('the node is gone');
    undoRouter.recordCanvasHistory();
    const former = {
      configNode: undefined,
      thumbnail: undefined,
      localFilePath: undefined,
      hash: undefined,
      assetId: undefined,
    };
    updateNodeData(nodeId, { ...former, ...saved, fileName: '草图.png' }, true);
    if (typeof image === 'string') await moveIntoFile(nodeId, image, '草图', '保存草图失败:');
    return true;
  } catch (error) {
    log.error('保存草图失败:', error);
    toast.error(saveFailedText);
    return false;
  }
}

/** False when the film is gone. */
export function addCapturedFrame(filmId: string, frameData: string, seconds: number): boolean {
  const id = frameData && createImageNodeFromFrame(filmId, frameData, seconds);
  if (id) void moveIntoFile(id, frameData, 'frame', '保存抽帧图片失败:');
  return Boolean(id);
}
