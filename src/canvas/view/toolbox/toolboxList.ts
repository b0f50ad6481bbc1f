import { useEffect, useSyncExternalStore } from 'react';
import { getNodeMedia, getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { getNodeCaption } from '@/canvas/model/nodeNames';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { containsQuery } from '@/common/texts';
import { type ToolboxRecord, toolboxStore } from '@/storage/collections/toolboxStore';
import type { PickableImage, ToolboxContent } from './records';

const mostCoverCandidates = 12;

/** The saved toolboxes, the newest first. They are loaded when somebody asks. */
export function useToolboxList() {
  const list = useSyncExternalStore(toolboxStore.subscribe, toolboxStore.list);
  useEffect(() => void toolboxStore.hydrate(), []);
  return { ready: toolboxStore.ready, available: toolboxStore.available, list };
}

export const toolboxTagList = (list: readonly ToolboxRecord[]) => [
  ...new Set(list.flatMap(({ tags }) => tags)),
];

/** The toolboxes that have the text in their name or in a tag, and carry all of the tags. */
export function filterToolboxes(
  list: readonly ToolboxRecord[],
  filter: { text: string; tags: readonly string[] },
) {
  return list.filter(
    ({ name, tags }) =>
      containsQuery([name, ...tags], filter.text) && filter.tags.every(tag => tags.includes(tag)),
  );
}

export function imagesOfNodes(nodes: readonly CanvasNode[]): PickableImage[] {
  return nodes.filter(isContent).flatMap(({ id, data }) => {
    const url = getNodeMediaKind(data) === 'image' && getNodeMedia(data).image;
    return url ? { id, name: getNodeCaption(data) || '图片', url } : [];
  });
}

export const toolboxCoverCandidates = ({ nodes }: Pick<ToolboxContent, 'nodes'>): string[] =>
  [...new Set(imagesOfNodes(nodes).map(({ url }) => url))].slice(0, mostCoverCandidates);
