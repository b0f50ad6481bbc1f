import { Camera } from 'lucide-react';
import { useState } from 'react';
import { clamp } from '@/common/numbers';
import { Button } from '@/kit/controls/Button';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { Select } from '@/kit/overlays/Select';
import { EmptyState } from '@/kit/status/EmptyState';
import { type DirectorCamera, type DirectorDeskProject, isCameraObject } from '../../records';
import { objectAnchorPoint } from '../../scene/anchors';
import { newCaptures } from '../../scene/cameras';
import { transformSliderRanges } from '../../scene/values';
import { activeDirectorNode } from '../../store/deskNode';
import { director, useDirectorStore } from '../../store/director';
import { useIsLoading } from '../../store/loading';
import { takeCaptures } from '../../store/takeCaptures';
import {
  AxisGroup,
  InspectorPanel,
  InspectorSection,
  InspectorTextField,
  RangeField,
} from '../inspector/fields';
import inspector from '../inspector/inspector.module.css';
import { CaptureGrid } from './CaptureGrid';
import { captureFile, sendCapturesToCanvas } from './sendCaptures';

const fovRange = { min: 10, max: 120, step: 1 };

const presets = [
  { preset: 'current', label: '拍摄当前机位' },
  { preset: 'four', label: '四方位' },
  { preset: 'twelve', label: '十二方位' },
] as const;

const followsNothing = '';

function follow({ id }: DirectorCamera, objectId: string) {
  const object = useDirectorStore.getState().project.objects.find(other => other.id === objectId);
  director.updateCamera(
    id,
    object
      ? { targetMode: 'object', targetObjectId: objectId, target: objectAnchorPoint(object) }
      : { targetMode: 'manual', targetObjectId: null },
  );
}

function FollowField({ camera }: { camera: DirectorCamera }) {
  const objects = useDirectorStore(desk => desk.project.objects);
  const options = objects
    .filter(object => !isCameraObject(object))
    .map(({ id, name }) => ({ value: id, label: name }));
  return (
    <div className={`cx-row ${inspector.field}`}>
      <span>跟随对象</span>
      <Select
        aria-label="跟随对象"
        value={(camera.targetMode === 'object' && camera.targetObjectId) || followsNothing}
        options={[{ value: followsNothing, label: '不跟随' }, ...options]}
        onChange={objectId => follow(camera, objectId)}
      />
    </div>
  );
}

async function clearCaptures({ id, captures }: DirectorCamera) {
  const node = activeDirectorNode();
  const isSure = await confirmDialog({
    title: '清空截图',
    message: `删除这个机位的 ${captures.length} 张截图？撤销不会找回它们。`,
    confirmLabel: '清空',
  });
  if (isSure && activeDirectorNode() === node) director.updateCameraCaptures(id, []);
}

function CaptureSection({ camera }: { camera: DirectorCamera }) {
  const { id, captures } = camera;
  const isLoading = useIsLoading();
  const [isTaking, setTaking] = useState(false);
  const take = async (preset: (typeof presets)[number]['preset']) => {
    setTaking(true);
    await takeCaptures({ preset, cameraId: id, source: 'camera-panel' });
    setTaking(false);
  };
  return (
    <InspectorSection title="相机截图">
      <div className="cx-wrap">
        {presets.map(({ preset, label }) => (
          <Button
            key={preset}
            size="sm"
            variant="secondary"
            disabled={isTaking || isLoading}
            onClick={() => void take(preset)}
          >
            {label}
          </Button>
        ))}
      </div>
      {captures.length === 0 ? (
        <EmptyState size="sm" icon={<Camera />} title="还没有截图" hint="拍下这个机位的画面，再插入画布。" />
      ) : (
        <>
          <CaptureGrid captures={captures} />
          <div className="cx-wrap">
            <Button
              size="sm"
              onClick={({ detail }) => {
                if (detail > 1) return;
                const fresh = newCaptures(captures);
                const sent = (fresh.length > 0 ? fresh : captures).map(captureFile);
                sendCapturesToCanvas(sent, `已发送 ${sent.length} 张截图到画布`);
              }}
            >
              全部发送
            </Button>
            <Button size="sm" variant="secondary" onClick={() => void clearCaptures(camera)}>
              清空截图
            </Button>
          </div>
        </>
      )}
    </InspectorSection>
  );
}

/**
 * The camera to show: the selected one, else the active one. They differ when a camera has just been restored from the
 * recycle bin.
 */
function shownCamera({ selectedObjectId, project }: DirectorDeskProject): DirectorCamera | undefined {
  const { objects, cameras, activeCameraId } = project;
  const shownId = objects.find(({ id }) => id === selectedObjectId)?.linkedCameraId ?? activeCameraId;
  return cameras.find(({ id }) => id === shownId);
}

/** The panel of the selected or active camera: its view, and the pictures that it has taken. */
export function CameraPanel() {
  const camera = useDirectorStore(shownCamera);
  if (!camera) return null;
  const { id, name, fov, transform, target } = camera;
  return (
    <InspectorPanel key={id} title="机位" label="机位右侧属性面板">
      <InspectorTextField
        label="名称"
        name="机位名称"
        value={name}
        onChange={next => director.updateCamera(id, { name: next })}
      />
      <RangeField
        label="视角"
        name="机位视角"
        value={fov}
        range={fovRange}
        // The angle is limited while it is typed: a view of 0° has no picture, and "90" begins with a 9.
        onChange={next => director.updateCamera(id, { fov: clamp(next, fovRange.min, fovRange.max) })}
      />
      <AxisGroup
        label="位置"
        name="机位位置"
        value={transform.position}
        slider={transformSliderRanges.position}
        onChange={position => director.updateCamera(id, { transform: { ...transform, position } })}
      />
      <AxisGroup
        label="目标"
        name="机位目标"
        value={target}
        slider={transformSliderRanges.position}
        onChange={next =>
          director.updateCamera(id, { target: next, targetMode: 'manual', targetObjectId: null })
        }
      />
      <FollowField camera={camera} />
      <CaptureSection camera={camera} />
    </InspectorPanel>
  );
}
