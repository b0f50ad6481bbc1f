import { errorMessage } from '@/common/errors';

/** A failure that knows its file, its picture's address or its sticker's id, so that whoever tells the user can name the clip. */
export class MediaError extends Error {
  override readonly name = 'MediaError';

  constructor(
    readonly medium: Blob | string,
    cause: unknown,
  ) {
    super(errorMessage(cause), { cause });
  }
}

export const blameMedium =
  (medium: Blob | string) =>
  (cause: unknown): never => {
    throw cause instanceof MediaError ? cause : new MediaError(medium, cause);
  };
