/**
 * The one order in which overlays cover each other. Callers may add up to 20 to stand just above a layer. A dialog
 * opened over another one has layers of its own, between the dialogs and the menus.
 */
export const zLayers = {
  NODE_UI: 30,
  CHROME: 100,
  CANVAS_FLYOUT: 150,
  POPOVER: 200,
  DRAWER: 300,
  SCRIM: 400,
  MODAL: 450,
  SUB_SCRIM: 550,
  SUB_MODAL: 560,
  MENU: 600,
  TOOLTIP: 650,
  BLOCKER: 700,
  LIGHTBOX: 750,
  /** Also over the lightbox, whose buttons answer with one. */
  TOAST: 800,
} as const;
