/** The chat's drawer, for `openSideDrawer` and `closeSideDrawer`. */
export const chatDrawerId = 'chat';
