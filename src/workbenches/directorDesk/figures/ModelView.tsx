import { use, useLayoutEffect, useMemo } from 'react';
import { clone } from 'three/examples/jsm/utils/SkeletonUtils.js';
import { holdModel, loadModel } from './modelFiles';

interface ModelViewProps {
  fileName: string;
  url: string;
}

/**
 * An imported model, two units large, standing on the ground. It suspends while its file loads, so put a Suspense
 * boundary around it. A box replaces an unreadable file, so that the object can still be seen, moved and deleted.
 */
export function ModelView({ fileName, url }: ModelViewProps) {
  const loading = loadModel(fileName, url);
  const file = use(loading);
  const shown = useMemo(() => file && clone(file.root), [file]);
  useLayoutEffect(() => holdModel(url, loading), [url, loading]);
  if (!file || !shown) {
    return (
      <mesh position-y={0.5}>
        <boxGeometry />
        <meshBasicMaterial color="#8a8f98" wireframe />
      </mesh>
    );
  }
  return (
    <group position={file.placement.position} scale={file.placement.scale}>
      <primitive object={shown} />
    </group>
  );
}
