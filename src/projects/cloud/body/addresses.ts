import { primaryMediaFields } from '@/canvas/model/nodeFields';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { mapTexts } from '@/canvas/model/workbenchFields';
import { assetHashOf } from '@/common/assetUrl';
import { mediaKindOf } from '@/common/mediaTypes';
import { mapInSlices } from '@/common/yieldToPage';
import type { StudioProject } from '../../records';

/** Media are found by the look of their addresses, so that no workbench's field can be forgotten. */
export async function mapProjectTexts(
  { nodes, connections, ...rest }: StudioProject,
  map: (text: string) => string,
): Promise<StudioProject> {
  return {
    nodes: await mapInSlices(nodes, node => mapTexts(node, map)),
    connections: await mapInSlices(connections, connection => mapTexts(connection, map)),
    ...mapTexts(rest, map),
  };
}

/** The texts that `pick` makes of the project's, each once, in the order of the canvas. */
export async function collectTexts(
  project: StudioProject,
  pick: (text: string) => string | undefined,
): Promise<string[]> {
  const found = new Set<string>();
  await mapProjectTexts(project, text => {
    const picked = pick(text);
    if (picked) found.add(picked);
    return text;
  });
  return [...found];
}

export const hashesOf = (project: StudioProject) => collectTexts(project, assetHashOf);

/** The field whose medium a node's `localFilePath` is the file of. Among several pictures that can't be told. */
export function ownFileOf(node: CanvasNode) {
  const data = (node.data ?? {}) as CanvasNodeData;
  const { localFilePath: path, images } = data;
  if (typeof path !== 'string' || (Array.isArray(images) && images.length > 1)) return undefined;
  const field = primaryMediaFields.find(name => name === mediaKindOf(path));
  const url = field && data[field];
  return field && url && typeof url === 'string' ? { field, url, path } : undefined;
}
