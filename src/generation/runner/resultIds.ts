/** A result id is the id of a node, or names one image slot of a node: "<node id>-idx-<n>". */
const slotMark = '-idx-';

export const slotResultId = (nodeId: string, index: number): string => `${nodeId}${slotMark}${index}`;

export const isVirtualResultId = (resultId: string): boolean => resultId.includes(slotMark);

/** The node that holds the result. */
export const resolveActualResultId = (resultId: string): string => resultId.split(slotMark, 1)[0] ?? resultId;

/** The slot that a result id names; nothing for the id of a node. */
export function slotIndexOf(resultId: string): number | undefined {
  const [, index] = resultId.split(slotMark);
  return index === undefined ? undefined : Number.parseInt(index, 10) || 0;
}
