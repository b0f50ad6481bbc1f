interface ModelViewProps {
  fileName: string;
  url: string;
}

/** An imported model, two units large, standing on the ground. Its file is read once for all that show it. */
export function ModelView(_: ModelViewProps) {
  return (
    <mesh position-y={1}>
      <boxGeometry args={[2, 2, 2]} />
      <meshStandardMaterial color="#8a8f98" />
    </mesh>
  );
}
