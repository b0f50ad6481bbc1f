import type { Invitee } from '../referralClient';

export const isIndirect = ({ level, relation }: Pick<Invitee, 'level' | 'relation'>): boolean =>
  level === 2 || relation === 'indirect';

type Placed = Pick<Invitee, 'user_id' | 'level' | 'direct_inviter_id'>;

/**
 * The rows of a page, each invitee followed by their own while these are unfolded. Those whose inviter is on another
 * page have nobody here to unfold them, and always show.
 */
export function arrangeInvitees<Row extends Placed>(page: readonly Row[], unfolded: ReadonlySet<number>) {
  const inviters = page.filter(({ level }) => level !== 2);
  const ownOf = (inviter: Row) =>
    page.filter(({ level, direct_inviter_id }) => level === 2 && direct_inviter_id === inviter.user_id);
  const withOwn = new Set(
    inviters.filter(inviter => ownOf(inviter).length > 0).map(({ user_id }) => user_id),
  );
  const rows = inviters.flatMap(inviter =>
    unfolded.has(inviter.user_id) ? [inviter, ...ownOf(inviter)] : [inviter],
  );
  const others = page.filter(
    ({ level, direct_inviter_id }) =>
      level === 2 && !inviters.some(({ user_id }) => user_id === direct_inviter_id),
  );
  return { rows: [...rows, ...others], withOwn };
}
