import { openDocument } from '@/canvas/model/openDocument';
import { peekCanvasReadonly } from '@/canvas/model/readonlyState';
import type { CanvasNode } from '@/canvas/model/records';
import { trimmedText } from '@/common/texts';
import { changeWorkbench } from '@/projects/nodeWork';
import { currentProject } from '@/projects/open/openProject';
import { describePanorama } from './nodeData';

/** The new picture of a panorama node from which its panorama is still to be made. */
function newPicture({ data }: CanvasNode): string | undefined {
  if (data.nodeKind !== 'panorama' || data.status === 'loading') return undefined;
  const image = trimmedText(data.image);
  return image && image !== data.panoramaSource ? image : undefined;
}

/**
 * Turns each picture that a run has brought to a panorama node into its panorama, also if the project was closed at
 * that time. Answers how to stop.
 */
export function followPanoramaResults(): () => void {
  const reading = new Set<string>();

  async function take(nodeId: string, image: string, cover: string) {
    const key = `${currentProject()?.id} ${nodeId} ${image}`;
    if (reading.has(key)) return;
    reading.add(key);
    const panorama = await describePanorama(image, { cover: cover || image, sourceType: 'generated' });
    changeWorkbench(nodeId, data =>
      data.nodeKind === 'panorama' && data.image === image ? panorama : undefined,
    );
    reading.delete(key);
  }

  function look() {
    if (peekCanvasReadonly()) return;
    for (const node of openDocument.nodes) {
      const image = newPicture(node);
      if (image) void take(node.id, image, trimmedText(node.data.thumbnail));
    }
  }
  look();
  return openDocument.subscribe('nodes', look);
}
