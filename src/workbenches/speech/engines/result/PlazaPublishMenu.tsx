/** Until somebody publishes speeches, there is nothing to offer. */
export const PlazaPublishMenu = (_: { audioUrl: string }) => null;
