import { readChosenTextModel } from '../../compose/chosenTextModel';
import { buildRegenerateRemixRequest } from '../../compose/price/regenerateRemix';
import { musicJobRunner } from '../../jobs/musicJobRunner';
import { isCreateEngine } from '../../model/engines';
import type { CreateSongInput, MusicWork, RemixSongInput } from '../../model/musicWork';

/** What orders the song once more, as it was. Fails with the user's text when that can't be. */
export function requestAgain(song: MusicWork, textModelId: string | null): CreateSongInput | RemixSongInput {
  if (song.kind === 'remix') return buildRegenerateRemixRequest(song, textModelId);
  const { engine, prompt, style, title, lyrics, instrumental, voiceRef } = song;
  if (!isCreateEngine(engine)) throw new Error('创作记录的模型无效');
  return { model: engine, prompt, style, title, lyrics, instrumental, voiceRef, textModelId };
}

/** Orders a finished song once more. Answers the new song's id. */
export async function regenerateSong(song: MusicWork): Promise<string> {
  if (song.status !== 'done') throw new Error('只有已完成的作品可以再次生成');
  const request = requestAgain(song, readChosenTextModel());
  return 'source' in request ? musicJobRunner.startRemix(request) : musicJobRunner.startCreate(request);
}
