import { ledgerPctBp } from '@/canvas/model/originality/ledger';
import type { ProjectListEntry } from '@/storage/projects/records';
import { indexMirror } from '../lists/indexMirror';
import {
  listedProject,
  readProjectsList,
  readTrashedProjects,
  saveTrashedProjects,
} from '../lists/projectLists';
import type { StudioProject } from '../records';

/** How the list shows an opened project. A body knows its name only as it was at its last save. */
export function entryOfOpened(
  projectId: string,
  { nodes, projectName, originality }: StudioProject,
): ProjectListEntry {
  const listed = listedProject(projectId);
  const standIn = `项目 ${projectId}`;
  const name = listed && listed.name !== standIn ? listed.name : projectName || standIn;
  const originalityPctBp = ledgerPctBp(originality) ?? listed?.originalityPctBp;
  return {
    ...listed,
    id: projectId,
    name,
    lastModified: listed?.lastModified ?? Date.now(),
    nodeCount: nodes.length,
    systemId: listed?.systemId || originality?.systemId || '',
    ...(originalityPctBp !== undefined && { originalityPctBp }),
  };
}

const shownFields = ['name', 'nodeCount', 'originalityPctBp', 'systemId'] as const;

/** Brings the list up to date with a project that was opened. */
export function listOpened(project: ProjectListEntry): void {
  const listed = listedProject(project.id);
  const trashed = readTrashedProjects();
  const inBin = trashed.find(({ id }) => id === project.id);
  // Emptying the bin would delete it under the user's hands.
  if (inBin) {
    saveTrashedProjects(trashed.filter(entry => entry !== inBin));
    project = { ...project, metaAt: Math.max(Date.now(), inBin.deletedAt + 1) };
  } else if (listed && shownFields.every(field => listed[field] === project[field])) return;
  indexMirror.persistProjectsIndex([project, ...readProjectsList()]);
}
