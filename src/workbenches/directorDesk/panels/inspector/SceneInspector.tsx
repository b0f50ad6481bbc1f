import { Trash2, Unplug } from 'lucide-react';
import { GatedImage } from '@/canvas/nodes/body/pictures/GatedImage';
import { Checkbox } from '@/kit/controls/Checkbox';
import { IconButton } from '@/kit/controls/IconButton';
import type { Range } from '@/kit/controls/range';
import { useSmallPicture } from '@/storage/media/useSmallPicture';
import type { DirectorAsset, DirectorSceneSettings } from '../../records';
import { director, useDirectorStore } from '../../store/director';
import { AxisGroup, InspectorColorField, InspectorPanel, InspectorSection, RangeField } from './fields';
import styles from './inspector.module.css';

const ranges = {
  scale: { min: 0.1, max: 3, step: 0.01 },
  panoramaYaw: { min: -180, max: 180, step: 1 },
  panoramaRadius: { min: 10, max: 300, step: 1 },
  groundOpacity: { min: 0, max: 1, step: 0.01 },
  groundHeight: { min: -5, max: 5, step: 0.1 },
} satisfies Partial<Record<keyof DirectorSceneSettings, Range>>;

const switches = [
  ['showLabels', '角色标签'],
  ['snapToGrid', '网格吸附'],
  ['showGround', '地面'],
] as const;

function SceneRange({ setting, label, name }: { setting: keyof typeof ranges; label: string; name: string }) {
  const value = useDirectorStore(desk => desk.project.scene[setting]);
  return (
    <RangeField
      label={label}
      name={name}
      value={value}
      range={ranges[setting]}
      isOpenEnded={setting === 'groundOpacity'}
      onChange={next => director.updateScene({ [setting]: next })}
    />
  );
}

function PanoramaCard({ asset }: { asset: DirectorAsset | undefined }) {
  const picture = useSmallPicture(asset?.url);
  if (!asset)
    return (
      <fieldset aria-label="全景图连接状态" className={styles.panorama}>
        <Unplug size={16} aria-hidden />
        未连接全景图
      </fieldset>
    );
  return (
    <fieldset aria-label="全景图缩略图卡片" className={styles.panorama}>
      <span className={styles.thumb}>
        <GatedImage src={picture} alt={`${asset.fileName} 全景图缩略图`} />
      </span>
      <span title={asset.fileName}>{asset.fileName}</span>
      <IconButton size="sm" label="删除全景图" onClick={director.removePanoramaAsset}>
        <Trash2 size={14} />
      </IconButton>
    </fieldset>
  );
}

export function SceneInspector() {
  const scene = useDirectorStore(desk => desk.project.scene);
  const panorama = useDirectorStore(({ project }) =>
    project.assets.find(({ id }) => id === project.panoramaAssetId),
  );
  return (
    <InspectorPanel title="3D场景" label="3D场景右侧属性面板">
      <SceneRange setting="scale" label="场景缩放" name="场景缩放" />
      <AxisGroup
        label="场景平移"
        name="场景平移"
        value={scene.position}
        step={0.1}
        onChange={position => director.updateScene({ position })}
      />
      <AxisGroup
        label="场景旋转"
        hint="rad ±π"
        name="场景旋转"
        value={scene.rotation}
        step={1}
        onChange={rotation => director.updateScene({ rotation })}
      />
      <InspectorSection title="全景背景">
        <PanoramaCard asset={panorama} />
        <InspectorColorField
          label="天空颜色"
          name="天空颜色"
          value={scene.backgroundColor}
          onChange={backgroundColor => director.updateScene({ backgroundColor })}
        />
      </InspectorSection>
      <InspectorSection title="全景球">
        <SceneRange setting="panoramaYaw" label="水平旋转" name="全景球水平旋转" />
        <SceneRange setting="panoramaRadius" label="球形半径" name="全景球半径" />
      </InspectorSection>
      <InspectorSection title="开关项">
        <fieldset aria-label="开关项设置" className={styles.switches}>
          {switches.map(([setting, label]) => (
            <Checkbox
              key={setting}
              label={label}
              checked={scene[setting]}
              onChange={checked => director.updateScene({ [setting]: checked })}
            />
          ))}
        </fieldset>
      </InspectorSection>
      {scene.showGround && (
        <InspectorSection title="地面">
          <SceneRange setting="groundOpacity" label="透明度" name="地面透明度" />
          <SceneRange setting="groundHeight" label="高度" name="地面高度" />
        </InspectorSection>
      )}
    </InspectorPanel>
  );
}
