import { isRecord, recordsIn } from '@/common/isRecord';
import { parseJson } from '@/models/tasks/readFields';

/** The numbers that the node's card shows. */
export interface DirectorDeskSummary {
  characterCount: number;
  objectCount: number;
  cameraCount: number;
  viewMode: 'director' | 'camera';
}

/** Counts the contents of a scene, also of one from a newer version. An unreadable text counts as an empty scene. */
export function summarizeDesk(text: string | null | undefined): DirectorDeskSummary {
  const value = text ? parseJson(text) : undefined;
  const desk = isRecord(value) ? value : {};
  const project = isRecord(desk.project) ? desk.project : desk;
  const objects = recordsIn(project.objects);
  return {
    characterCount: objects.filter(({ kind }) => kind === 'character').length,
    objectCount: objects.length,
    cameraCount: recordsIn(project.cameras).length,
    viewMode: desk.viewMode === 'camera' ? 'camera' : 'director',
  };
}
