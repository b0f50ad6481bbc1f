import { createDefaultDirectorProject, showProject } from '@/workbenches/directorDesk/document/defaults';
import { transformAt } from '@/workbenches/directorDesk/document/vectors';
import { posePresets } from '@/workbenches/directorDesk/figures/posePresets';
import { bodyTypes, type DirectorDeskProject, type DirectorObject } from '@/workbenches/directorDesk/records';

const figures = 200;
const looks = 20;
const columns = 20;

/** As many figures as a large crowd scene has, in so many different builds and poses. */
export const crowd: DirectorObject[] = Array.from({ length: figures }, (_, index) => {
  const look = index % looks;
  const { id, controls } = posePresets[look % posePresets.length] ?? { id: 'stand', controls: {} };
  return {
    id: `char_preset_${index + 1}`,
    name: `角色${index + 1}`,
    kind: 'character',
    visible: true,
    locked: false,
    bodyType: bodyTypes[Math.floor(look / posePresets.length)]?.id ?? 'mannequin',
    color: '#4F8EF7',
    transform: transformAt([(index % columns) - columns / 2, 0, -Math.floor(index / columns)]),
    characterRig: { rigType: 'ue4-mannequin', posePresetId: id, controls },
  };
});

/** Without names: they are page elements, which the reference doesn't have. */
export function crowdScene(): DirectorDeskProject {
  const project = createDefaultDirectorProject();
  return showProject({ ...project, objects: crowd, scene: { ...project.scene, showLabels: false } });
}
