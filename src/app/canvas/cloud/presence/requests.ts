/*
 * Carries the beats and leaves of presence over the admin API and turns each answer into what the
 * session understands. A request that throws becomes undefined in `send`, which a beat reports as
 * 'failed', so the session may simply try again. An answer that the back end lacks presence is
 * remembered for the whole module, across sessions and projects, and later beats then send
 * nothing.
 */
import { z } from 'zod';
import { readIdentity } from '@/platform/identity';
import { getPageInstallId } from '@/platform/installId';
import { platformHost } from '@/platform/platformHost';
import { cloudProjectPath } from '@/projects/cloud/storageClient';
import { readProjectsList } from '@/projects/lists/projectLists';
import { projectLockName } from '@/projects/open/tabLock';
import { heldLocks } from '@/projects/work/soleWork';
import type { PresenceRequests } from './presenceSession';

/**
 * An unusable edit time becomes null and the device stays in the list, whereas a bad label or mode
 * fails the whole reply.
 */
const peer = z.object({
  label: z.string(),
  mode: z.enum(['edit', 'view']),
  lastEditAt: z.number().nullable().catch(null),
});
const reply = z.object({ data: z.object({ others: z.array(peer), intervalSec: z.number() }) });

const unsupportedCodes = ['NOT_SUPPORTED', 'NOT_IMPLEMENTED'];
/** A back end without presence is asked once. */
let isUnsupported = false;

function deviceLabel(): string {
  const system = /Windows|Android|iPad|iPhone|Mac|Linux/.exec(navigator.userAgent)?.[0] ?? '';
  return `${system} ${platformHost.kind === 'web' ? '网页版' : '桌面版'}`.trim();
}

async function send(cloudId: string, action: string, fields: object, timeoutMs?: number) {
  const path = `${cloudProjectPath(cloudId)}/${action}`;
  const body = { deviceId: getPageInstallId(), ...fields };
  try {
    return await platformHost.http.adminApi({ method: 'POST', path, body, ...readIdentity(), timeoutMs });
  } catch {
    return undefined;
  }
}

export const presenceRequests: PresenceRequests = {
  async beat(cloudId, state, timeoutMs) {
    if (isUnsupported) return 'unsupported';
    const device = { platform: platformHost.kind, label: deviceLabel() };
    const answer = await send(cloudId, 'presence', { ...device, ...state }, timeoutMs);
    if (!answer) return 'failed';
    // A successful answer of an unexpected shape counts as a failed beat, so the session keeps the
    // peers it knows for a while.
    if (answer.success) return reply.safeParse(answer.data).data?.data.others ?? 'failed';
    isUnsupported = answer.httpStatus === 404 || unsupportedCodes.includes(answer.code);
    return isUnsupported ? 'unsupported' : 'failed';
  },
  leave: cloudId => send(cloudId, 'leave', {}),
};

/** For a logout of the browser edition: once another tab hears of it, its own leaving is refused. */
export async function leaveOpenProjects(): Promise<void> {
  const held = await heldLocks(navigator.locks);
  // The names of held locks tell which of the listed projects are open, so this doesn't depend on
  // a session in the calling tab.
  const open = readProjectsList().filter(({ id }) => held.includes(projectLockName(id)));
  await Promise.all(open.map(({ id }) => presenceRequests.leave(id)));
}
