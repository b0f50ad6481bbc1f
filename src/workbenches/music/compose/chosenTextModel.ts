import { textModelFor } from '@/generation/panels/textModelChoice';

/** The text model that writes what the user leaves open, as the composer would take it; null when there is none. */
export const readChosenTextModel = (): string | null => textModelFor('songLyrics') ?? null;
