/** A page that reloads finds the lock of its former self for a moment. */
const GRACE_MS = 600;

const claims = new Map<string, Promise<void>>();

/**
 * Resolves once no other window has the cut open, and keeps it for the rest of this page's life. Each window stores
 * the whole record and sweeps the files that it doesn't know, so two would wipe out each other's work.
 */
export async function claimCut(projectId: string, onOpenElsewhere: () => void): Promise<void> {
  const claim =
    claims.get(projectId) ??
    new Promise<void>((granted, refused) => {
      const holdForGood = () => new Promise(() => granted());
      navigator.locks.request(`tavrel-cut:${projectId}`, holdForGood).catch(refused);
    });
  claims.set(projectId, claim);
  const timer = setTimeout(onOpenElsewhere, GRACE_MS);
  await claim.finally(() => clearTimeout(timer));
}
