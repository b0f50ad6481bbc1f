import { z } from 'zod';
import type { SandboxContext } from '../context';
import { succeed } from '../site/access';
import { adminFailure, createAdminAccess } from '../site/adminAccess';

const intervalSec = 30;
/** A device that has missed three beats is gone. */
const lifeMs = 3 * intervalSec * 1000;

const beatBody = z.object({
  deviceId: z.string().min(1),
  platform: z.enum(['desktop', 'web']),
  label: z.string(),
  mode: z.enum(['edit', 'view']),
  lastEditAt: z.number().nullable(),
});

type Beat = z.output<typeof beatBody> & { userId: number; projectId?: string; seenAt: number };

/** Which of an account's devices have a project open. The next beats tell a restarted sandbox anew. */
export function addPresenceRoutes({ router, site }: SandboxContext): void {
  const { forAccount } = createAdminAccess(site);
  let beats: Beat[] = [];

  /** Forgets one device's beat, and answers the others in its project. */
  function leave(userId: number, projectId: string | undefined, deviceId: unknown) {
    const isHere = (beat: Beat) => beat.userId === userId && beat.projectId === projectId;
    beats = beats.filter(
      beat => beat.seenAt > Date.now() - lifeMs && !(isHere(beat) && beat.deviceId === deviceId),
    );
    return beats.filter(isHere).map(beat => beatBody.parse(beat));
  }

  router.on(
    'POST /api/storage/projects/:id/presence',
    forAccount(({ id: userId }, request) => {
      const { data: beat } = beatBody.safeParse(request.json());
      if (!beat) return adminFailure(400, 'INVALID_PARAMS', '参数不完整或格式不正确');
      const others = leave(userId, request.params.id, beat.deviceId);
      beats.push({ ...beat, userId, projectId: request.params.id, seenAt: Date.now() });
      return succeed({ others, intervalSec });
    }),
  );
  router.on(
    'POST /api/storage/projects/:id/leave',
    forAccount(({ id: userId }, request) => {
      leave(userId, request.params.id, request.json().deviceId);
      return succeed({ left: true });
    }),
  );
}
