interface CaretPlace {
  node: Node;
  offset: number;
}

/** The place in a text under a point. Each browser has learned one of the two ways first. */
export function caretAt(x: number, y: number): CaretPlace | undefined {
  if (document.caretPositionFromPoint) {
    const position = document.caretPositionFromPoint(x, y);
    return position ? { node: position.offsetNode, offset: position.offset } : undefined;
  }
  const range = document.caretRangeFromPoint(x, y);
  return range ? { node: range.startContainer, offset: range.startOffset } : undefined;
}
