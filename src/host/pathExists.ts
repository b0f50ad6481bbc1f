/*
 * Asks stat, and any failure, not only absence, counts as false.
 */
import { stat } from 'node:fs/promises';

export const pathExists = (path: string): Promise<boolean> =>
  stat(path).then(
    () => true,
    () => false,
  );
