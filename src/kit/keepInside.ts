import type { SyntheticEvent } from 'react';

/** As a handler: what happens inside means nothing to what lies around. */
export const keepInside = (event: SyntheticEvent) => event.stopPropagation();

/** For what lies over a node of the canvas. A press isn't among them: some things drag the node. */
export const keptFromNode = {
  onMouseDown: keepInside,
  onClick: keepInside,
  onDoubleClick: keepInside,
  onContextMenu: keepInside,
};
