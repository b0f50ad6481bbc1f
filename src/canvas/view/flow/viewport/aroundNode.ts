/**
 * Gaps between a selected node and the bars and panels around it, in pixels of the screen. The node's name fits into
 * the gap above, and its handles into those at the sides.
 */
export const floatingGaps = { above: 34, below: 12, left: 36, right: 36 };

/** The height of a node's toolbar, with the gap above it. */
export const barHeight = 44;

/** Above a node stand its name and its toolbar. */
export const headHeight = floatingGaps.above + barHeight;

/** From the canvas's upper edge to a node that has its name, its toolbar and the selection's bar above it. */
export const headRoom = 132;

/** The same where the toolbar may cover the name, but not the node. */
export const leastHeadRoom = headRoom - floatingGaps.above;
