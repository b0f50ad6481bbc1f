import { buildConnection } from '../connections';
import { sizeLikeMediumOf } from '../mediaSize';
import { openDocument } from '../openDocument';
import { placeInView } from '../placement/placeInView';
import { isContent } from '../records';
import { addToCanvas, buildContentNode, newNodeSize } from './addNodes';
import { autoNameSource, buildAutoName } from './autoName';

/** A node beside a film that holds one of its frames. Answers its id; saving the frame as a file is the caller's job. */
export function createImageNodeFromFrame(
  sourceId: string,
  frameData: string,
  seconds: number,
): string | undefined {
  const source = openDocument.node(sourceId);
  if (!source || !isContent(source)) return undefined;
  const time = `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
  const size = sizeLikeMediumOf(source) ?? newNodeSize;
  const node = buildContentNode(
    placeInView({ nodes: openDocument.nodes, anchorId: sourceId, block: size }),
    {
      image: frameData,
      prompt: `视频截图 ${time}`,
      status: 'success',
      autoName: buildAutoName({ feature: '截帧', source: autoNameSource(source.data) }),
    },
    { size },
  );
  const connection = { ...buildConnection(sourceId, node.id, Date.now()), animated: true };
  return addToCanvas({ nodes: [node], connections: [connection], select: true }) ? node.id : undefined;
}
