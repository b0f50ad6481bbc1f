const longerSide = 16;

/** A frame of a ratio like "9:16". */
export function AspectRatioIcon({ ratio }: { ratio?: string }) {
  if (!ratio) return null;
  const [width = 1, height = 1] = ratio.split(':').map(Number);
  const scale = longerSide / Math.max(width, height);
  return (
    <span
      aria-hidden
      style={{
        display: 'block',
        flex: 'none',
        width: width * scale,
        height: height * scale,
        border: '1.5px solid',
        borderRadius: 2,
        opacity: 0.6,
      }}
    />
  );
}
