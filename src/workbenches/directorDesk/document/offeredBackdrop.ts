import type { DocumentStore } from '@/canvas/model/documentStore';
import { shownImageOf } from '@/canvas/model/nodeContent';
import { type CanvasNodeData, isContent } from '@/canvas/model/records';
import { textOrEmpty } from '@/common/texts';

export interface OfferedBackdrop {
  url: string;
  name: string;
  /** Whether it was generated to surround the viewer. Models draw that in other shapes than 2:1 too. */
  isPanorama: boolean;
}

/** The picture that the canvas offers a desk's scene: the node's own choice, else the first that is connected to it. */
export function offeredBackdrop(
  nodeId: string,
  document: Pick<DocumentStore, 'node' | 'connections'>,
): OfferedBackdrop | undefined {
  const data = document.node(nodeId)?.data as CanvasNodeData | undefined;
  if (!data) return undefined;
  const candidates = document.connections
    .flatMap(({ source, target }) => (target === nodeId && document.node(source)) || [])
    .filter(isContent)
    .flatMap(({ id, data: source }) => {
      const url =
        textOrEmpty(source.panoramaSource) || textOrEmpty(source.wideImageSource) || shownImageOf(source);
      const isPanorama = source.sourceType === 'generated' && source.panoramaMode !== 'long-strip';
      return url ? [{ id, url, name: textOrEmpty(source.name), isPanorama }] : [];
    });
  const own = textOrEmpty(data.director3dBackground);
  const chosen = candidates.find(({ id }) => id === data.director3dBackgroundSourceNodeId);
  const offered = own ? chosen : (chosen ?? candidates[0]);
  const url = own || offered?.url;
  if (!url) return undefined;
  const name = chosen?.name || textOrEmpty(data.director3dBackgroundName) || '画布背景图';
  return { url, name, isPanorama: offered?.isPanorama === true };
}
