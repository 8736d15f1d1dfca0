import { passageFlagPath } from './track-drawing.ts';

/** A flag at the start or the end of a track, its foot on the point. */
export function TrackFlag({
  kind,
  size,
  x = 0,
  y = 0,
  className,
}: {
  kind: 'start' | 'finish';
  size: number;
  x?: number;
  y?: number;
  className?: string;
}) {
  const flag = passageFlagPath(kind, { x, y }, size);
  if (!flag) return null;
  return (
    <g data-flag={kind} className={className}>
      <path data-halo d={flag.silhouette} strokeWidth={flag.haloWidth} />
      <path d={flag.silhouette} />
      {flag.chequer?.map(({ x: left, y: top, w, h }) => (
        <rect key={`${left} ${top}`} x={left} y={top} width={w} height={h} />
      ))}
    </g>
  );
}
