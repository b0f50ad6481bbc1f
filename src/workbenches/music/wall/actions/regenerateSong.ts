import { readChosenTextModel } from '../../compose/chosenTextModel';
import { buildRegenerateRemixRequest } from '../../compose/price/regenerateRemix';
import { musicJobRunner } from '../../jobs/musicJobRunner';
import { isCreateEngine } from '../../model/engines';
import type { CreateSongInput, MusicWork } from '../../model/musicWork';

/** The request that ordered the song; nothing when its engine makes no songs of its own. */
export function creationInputOf(song: MusicWork, textModelId: string | null): CreateSongInput | undefined {
  const { engine, prompt, style, title, lyrics, instrumental, voiceRef } = song;
  if (!isCreateEngine(engine)) return undefined;
  return { model: engine, prompt, style, title, lyrics, instrumental, voiceRef, textModelId };
}

/** Orders a finished song once more, as it was. Answers the new song's id. */
export async function regenerateSong(song: MusicWork): Promise<string> {
  if (song.status !== 'done') throw new Error('只有已完成的作品可以再次生成');
  const textModelId = readChosenTextModel();
  if (song.kind === 'remix') return musicJobRunner.startRemix(buildRegenerateRemixRequest(song, textModelId));
  const input = creationInputOf(song, textModelId);
  if (!input) throw new Error('创作记录的模型无效');
  return musicJobRunner.startCreate(input);
}
