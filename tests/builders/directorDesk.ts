import { createDefaultDirectorProject, showProject } from '@/workbenches/directorDesk/document/defaults';
import { transformAt } from '@/workbenches/directorDesk/document/vectors';
import type {
  DirectorCamera,
  DirectorDeskProject,
  DirectorObject,
  DirectorProject,
} from '@/workbenches/directorDesk/records';

/** The default scene with parts of the project replaced. */
export const deskWith = (project: Partial<DirectorProject> = {}): DirectorDeskProject =>
  showProject({ ...createDefaultDirectorProject(), ...project });

export const objectWith = (id: string, fields: Partial<DirectorObject> = {}): DirectorObject => ({
  id,
  name: id,
  kind: 'character',
  visible: true,
  locked: false,
  transform: transformAt([0, 0, 0]),
  ...fields,
});

export const cameraWith = (id: string, fields: Partial<DirectorCamera> = {}): DirectorCamera => ({
  id,
  name: id,
  fov: 50,
  transform: transformAt([0, 0, 5]),
  targetMode: 'manual',
  target: [0, 1, 0],
  lastCaptureUrl: null,
  captures: [],
  ...fields,
});

export const placeOf = (desk: DirectorDeskProject, id: string | null | undefined) =>
  desk.project.objects.find(object => object.id === id)?.transform.position;
