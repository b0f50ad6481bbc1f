/**
 * A pulled record must not land between a user's edit and its note in the outbox, whichever window made the edit: the
 * note would then describe the cloud's version. Edits share this lock, and a pulled write has it alone.
 */
const editLockName = 'tq-cloud-sync-edits';

/** Without named locks there is one window, as far as the studio knows. */
async function locked<Result>(mode: LockMode, task: () => Promise<Result>): Promise<Result> {
  const locks = globalThis.navigator?.locks;
  return locks ? locks.request(editLockName, { mode }, task) : task();
}

function share() {
  let release = () => {};
  const released = new Promise<void>(resolve => {
    release = resolve;
  });
  const granted = new Promise<void>(grant => {
    const hold = () => {
      grant();
      return released;
    };
    // A lock that is refused must not cost the user the edit.
    locked('shared', hold).catch(() => grant());
  });
  return { granted, release, edits: 0 };
}

/** One lock for all edits of this window that overlap: between two requests a waiting pull would get its turn. */
let held: ReturnType<typeof share> | undefined;

export async function holdOffPulls<Result>(edit: () => Promise<Result>): Promise<Result> {
  held ??= share();
  const own = held;
  own.edits += 1;
  try {
    await own.granted;
    return await edit();
  } finally {
    own.edits -= 1;
    if (own.edits === 0) {
      held = undefined;
      own.release();
    }
  }
}

export const betweenEdits = (write: () => Promise<void>): Promise<void> => locked('exclusive', write);
