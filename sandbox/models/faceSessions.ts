import type { SandboxContext } from '../context';
import { Refusal } from '../refusal';
import { fingerprint } from '../router';

/** The faces of a film, found before one of them is made to speak. A session is known for a day. */
const lifeMs = 86_400_000;

/** The shortest sound that a mouth can follow. */
const leastMs = 2000;

export function findFaces(
  { site, media, faults }: SandboxContext,
  path: string,
  film: string | undefined,
  usual: number,
) {
  const now = Date.now();
  for (const [id, { expiresAt }] of Object.entries(site.faceSessions))
    if (expiresAt < now) delete site.faceSessions[id];
  const session = fingerprint(film, now, Object.keys(site.faceSessions).length);
  site.faceSessions[session] = { film: media.keepSent(film), expiresAt: now + lifeMs };
  return { session, count: faults.takeFaces(path)?.count ?? usual };
}

export const portraitOf = ({ media }: SandboxContext, origin: string, place: number) =>
  media.add(origin, 'png', 'picture', {
    width: 256,
    height: 256,
    prompt: `人脸 ${place + 1}`,
    references: 0,
  });

/** The film in which a face is to speak from one moment of a sound to another, in milliseconds. */
export function filmOfSession(
  { site }: SandboxContext,
  id: string,
  from: number,
  to: number,
): string | undefined {
  const session = site.faceSessions[id];
  if (!session || session.expiresAt < Date.now()) {
    throw new Refusal('session_id: is unknown or has expired', 400, 'session_expired');
  }
  if (to - from < leastMs) throw new Refusal('sound_end_time: the sound is shorter than 2 seconds');
  return session.film;
}
