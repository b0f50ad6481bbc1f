/**
 * What stands around a selected node, in pixels of the screen. Above it a bar clears the name, and at the sides the
 * handles.
 */
export const floatingGaps = { above: 34, below: 12, left: 36, right: 36 };

/** What a node's toolbar takes, with the gap to what follows. */
export const barHeight = 44;

/** From the canvas's upper edge to a node that has its name, its toolbar and the selection's bar above it. */
export const headRoom = 132;
