/**
 * Holds the CSS cursors of the mask handles. The pen is an inline SVG with its hot spot at the
 * tip, 2 2, and a crosshair as fallback.
 */
const PEN_PICTURE = [
  '<svg xmlns="http://www.w3.org/2000/svg" width="20" height="20">',
  '<path d="M2 2l10 3 2 6-3 3-6-2zM2 2l6 6M11 14l3-3 4 4-3 3z" fill="white" stroke="black" stroke-linejoin="round"/>',
  '</svg>',
].join('');

export const MASK_CURSORS = {
  move: 'move',
  rotate: 'grab',
  horizontal: 'ew-resize',
  vertical: 'ns-resize',
  falling: 'nwse-resize',
  rising: 'nesw-resize',
  pen: `url("data:image/svg+xml,${encodeURIComponent(PEN_PICTURE)}") 2 2, crosshair`,
};
