import { useState } from 'react';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { posePresets } from '../../figures/posePresets';
import { type DirectorObject, isCharacter } from '../../records';
import { getCrowdAnchorTransform, isMemberOf } from '../../scene/crowds';
import { director, useDirectorStore } from '../../store/director';
import { InspectorPanel, InspectorSection } from './fields';
import styles from './inspector.module.css';
import { objectFields, TransformFields } from './TransformFields';

const characterColor = '#4F8EF7';

/** The thing that the inspector edits: a character, or a whole crowd. */
function findTarget(objects: readonly DirectorObject[], crowdId: string | null, objectId: string | null) {
  const members = crowdId ? objects.filter(isMemberOf(crowdId)) : [];
  const [first] = members;
  const anchor = crowdId && getCrowdAnchorTransform(objects, crowdId);
  if (first && anchor)
    return {
      isCrowd: true,
      title: '角色（群众整组）',
      name: first.crowdLabel ?? '群众',
      color: first.color ?? characterColor,
      transform: anchor,
      rig: members.at(-1)?.characterRig,
      onRename: (name: string) => director.updateCrowdLabel(crowdId, name),
      onRecolor: (color: string) => director.updateCrowdColor(crowdId, color),
      onTransform: director.updateCrowdTransform.bind(null, crowdId),
      onUniformScale: (scale: number) => director.updateCrowdUniformScale(crowdId, scale),
      pose: (presetId: string) => director.applyCrowdPosePreset(crowdId, presetId),
    };
  const character = objects.find(({ id }) => id === objectId);
  if (!character || !isCharacter(character)) return undefined;
  const { id } = character;
  return {
    isCrowd: false,
    title: '角色',
    ...objectFields(character, characterColor),
    rig: character.characterRig,
    pose: (presetId: string) => director.applyPosePreset(id, presetId),
  };
}

const tabs = [
  { value: 'properties', label: '属性' },
  { value: 'pose', label: '姿势' },
] as const;

export function CharacterInspector() {
  const [tab, setTab] = useState<(typeof tabs)[number]['value']>('properties');
  const objects = useDirectorStore(desk => desk.project.objects);
  const crowdId = useDirectorStore(desk => desk.selectedCrowdId);
  const objectId = useDirectorStore(desk => desk.selectedObjectId);
  const target = findTarget(objects, crowdId, objectId);
  if (!target) return null;
  const { title, rig, pose, isCrowd, ...fields } = target;
  return (
    <InspectorPanel
      title={title}
      label="角色右侧属性面板"
      tabs={
        <SegmentedControl
          size="sm"
          aria-label={`${title}面板标签`}
          options={tabs}
          value={tab}
          onChange={setTab}
        />
      }
    >
      {tab === 'properties' && (
        // A half-typed number stays with the one it was meant for.
        <TransformFields key={(isCrowd ? crowdId : objectId) ?? ''} subject="角色" {...fields} />
      )}
      {tab === 'pose' &&
        (rig ? (
          <InspectorSection title="姿势预设">
            <div className={styles.poses}>
              {posePresets.map(({ id, label }) => (
                <button
                  key={id}
                  type="button"
                  className="cx-choice"
                  aria-pressed={id === rig.posePresetId}
                  onClick={() => pose(id)}
                >
                  {label}
                </button>
              ))}
            </div>
          </InspectorSection>
        ) : (
          <p className="cx-note">该模型未识别到标准 humanoid 骨骼，暂不支持姿势编辑。</p>
        ))}
    </InspectorPanel>
  );
}
