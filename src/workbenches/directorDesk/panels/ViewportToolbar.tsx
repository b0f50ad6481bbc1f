import {
  Boxes,
  Image,
  Move3d,
  PanelsTopLeft,
  PersonStanding,
  Ratio,
  Rotate3d,
  Scale3d,
  Shapes,
  Trash2,
  Users,
  Video,
} from 'lucide-react';
import { chooseFiles } from '@/kit/chooseFiles';
import { toast } from '@/kit/dialogs/toast';
import { importPanoramaFile, panoramaFileEndings } from '../figures/importPanorama';
import { bodyTypes } from '../records';
import { primitivePresets } from '../scene/adding';
import { activeDirectorNode } from '../store/deskNode';
import { director, useDirectorStore } from '../store/director';
import { getViewportCameraSnapshot } from '../viewport/view/shownView';
import { AspectPanel } from './toolbar/AspectPanel';
import { CrowdPanel } from './toolbar/CrowdPanel';
import { ModelLibrary } from './toolbar/ModelLibrary';
import { RecycleBinPanel } from './toolbar/RecycleBinPanel';
import { ToolbarButton, TransformButton } from './toolbar/ToolbarButton';
import { ToolbarMenu, ToolbarPanel } from './toolbar/ToolbarPopover';
import styles from './toolbar/toolbar.module.css';

const figures = bodyTypes.map(({ id, label }) => ({
  key: id,
  label,
  onSelect: () => void director.addPresetCharacter(id),
}));

const primitives = primitivePresets.map(({ geometryType, label }) => ({
  key: geometryType,
  label,
  onSelect: () => director.addGeometryPrimitive(geometryType),
}));

async function takePanorama(file: File): Promise<void> {
  const node = activeDirectorNode();
  try {
    const panorama = await importPanoramaFile(file);
    if (activeDirectorNode() === node) director.addImportedAsset(panorama);
  } catch (error) {
    toast.failure('全景图导入失败', error);
  }
}

/** The toolbar over the viewport's lower edge, with everything that adds to the scene. */
export function ViewportToolbar() {
  const isCollapsed = useDirectorStore(desk => desk.viewportPanelsCollapsed);
  const deletedCount = useDirectorStore(desk => desk.project.recycleBin.length);
  return (
    <div
      role="toolbar"
      aria-label="视口工具栏"
      className={styles.toolbar}
      data-beside-bars={!isCollapsed || undefined}
    >
      <TransformButton icon={Move3d} label="移动" mode="translate" />
      <TransformButton icon={Rotate3d} label="旋转" mode="rotate" />
      <TransformButton icon={Scale3d} label="缩放" mode="scale" />
      <hr />
      <ToolbarMenu icon={PersonStanding} label="添加角色" items={figures} />
      <ToolbarPanel icon={Users} label="添加群众" className={styles.crowd}>
        {close => <CrowdPanel onClose={close} />}
      </ToolbarPanel>
      <ToolbarMenu icon={Shapes} label="添加几何体" items={primitives} />
      <ToolbarButton
        icon={Video}
        label="新建机位"
        tooltip="按当前视角新建机位"
        onClick={() => void director.addCameraShot(getViewportCameraSnapshot())}
      />
      <ToolbarPanel icon={Boxes} label="模型库" className={styles.library}>
        {close => <ModelLibrary onClose={close} />}
      </ToolbarPanel>
      <ToolbarButton
        icon={Image}
        label="导入全景图"
        onClick={() => chooseFiles(panoramaFileEndings.join(), ([file]) => void takePanorama(file))}
      />
      <hr />
      <ToolbarPanel icon={Ratio} label="画幅">
        {close => <AspectPanel onClose={close} />}
      </ToolbarPanel>
      <ToolbarButton
        icon={PanelsTopLeft}
        label={isCollapsed ? '显示侧栏' : '隐藏侧栏'}
        pressed={!isCollapsed}
        onClick={director.toggleViewportPanelsCollapsed}
      />
      <span className={styles.counted} data-count={deletedCount || undefined}>
        <ToolbarPanel icon={Trash2} label="回收站" className={styles.recycled}>
          {close => <RecycleBinPanel onClose={close} />}
        </ToolbarPanel>
      </span>
    </div>
  );
}
