/*
 * Sorts incoming text by its shape: links are handed to importLinks, which runs on unawaited, and
 * other text becomes one selected text node.
 */
import { addToCanvas, buildContentNode, newNodeSize } from '@/canvas/model/commands/addNodes';
import { expandCapsules } from '@/canvas/model/mentions/capsules';
import type { OriginalityChannel } from '@/canvas/model/originality/records';
import { placeAtPoint } from '@/canvas/model/placement/placeInView';
import type { Point } from '@/canvas/model/records';
import { importLinks, isWebLink } from './importLinks';

/** Links become what they lead to, and any other text a text node. */
export function importText(given: string, pointed: Point, channel: OriginalityChannel): void {
  const text = expandCapsules(given.replace(/\r\n?/g, '\n').trim());
  if (!text) return;
  const point = channel === 'paste' ? placeAtPoint(pointed, newNodeSize) : pointed;
  const words = text.split(/\s+/);
  // A single word that is no link keeps the whole text together as a text node, links included.
  if (words.every(isWebLink)) void importLinks(words, point, channel);
  else addToCanvas({ nodes: [buildContentNode(point, { mode: 'TEXT', prompt: text })], select: true });
}
