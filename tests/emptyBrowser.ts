import { beforeEach } from 'vitest';

/** The files of page tests follow each other in one browser: none finds what another has stored. */
const databases = await indexedDB.databases();
await Promise.all(
  databases.map(
    ({ name = '' }) =>
      new Promise(resolve => {
        const request = indexedDB.deleteDatabase(name);
        request.onsuccess = request.onerror = request.onblocked = resolve;
      }),
  ),
);
localStorage.clear();
// Where what was copied in the film editor waits.
beforeEach(() => sessionStorage.clear());
