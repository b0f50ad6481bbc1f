import { isFilledText } from '@/common/texts';
import type { CanvasNodeData, NodeReference } from './records';

/**
 * The references of a run, as its node records them: the lists of their nodes, each with the lists of their media and the
 * field of a node that such a medium came from.
 */
export const referenceLists = {
  refNodeIds: {},
  refVideoNodeIds: { refVideos: 'video' },
  refAudioNodeIds: { refAudios: 'audio' },
  audioSourceNodeIds: { audioSourceUrls: 'audio', audioSourceTrackIds: 'audioTrackId' },
  imageSourceNodeIds: { imageSourceUrls: 'image' },
} as const;

export type ReferenceList = keyof typeof referenceLists;

/** The pictures that a run was given, in the order in which its words count them. Earlier versions kept two lists. */
export function recordedPictures(data: Pick<CanvasNodeData, 'references' | 'refImages' | 'refNodeIds'>) {
  const { references, refImages = [], refNodeIds = [] } = data;
  if (references?.length) return references;
  const nodeIds = refNodeIds.length === refImages.length ? refNodeIds : [];
  return refImages.map(
    (imageUrl, index): NodeReference =>
      nodeIds[index]
        ? { source: 'canvas-node', imageUrl, nodeId: nodeIds[index] }
        : { source: 'asset', imageUrl },
  );
}

/** The nodes whose media a run was given, pictures first. */
export const recordedNodeIds = (data: Pick<CanvasNodeData, 'references' | ReferenceList>): string[] => [
  ...new Set(
    [
      ...(data.references ?? []).map(reference => reference?.nodeId),
      ...(Object.keys(referenceLists) as ReferenceList[]).flatMap(field => data[field] ?? []),
    ].filter(isFilledText),
  ),
];
