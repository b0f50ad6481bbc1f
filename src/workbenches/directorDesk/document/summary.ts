import { readDirectorScene } from './readScene';

/** What the node's card tells of its scene. */
export interface DirectorDeskSummary {
  characterCount: number;
  objectCount: number;
  cameraCount: number;
  viewMode: 'director' | 'camera';
}

/** A scene that can't be read counts as an empty one. */
export function summarizeDesk(text: string | null | undefined): DirectorDeskSummary {
  const desk = readDirectorScene(text);
  const { objects = [], cameras = [] } = desk?.project ?? {};
  return {
    characterCount: objects.filter(({ kind }) => kind === 'character').length,
    objectCount: objects.length,
    cameraCount: cameras.length,
    viewMode: desk?.viewMode ?? 'director',
  };
}
