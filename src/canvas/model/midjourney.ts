/** The nodes that a Midjourney action of this page still fills. After a restart nobody fills them any more. */
export const pendingMidjourneyActions = new Set<string>();
