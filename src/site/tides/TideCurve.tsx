import { useMemo } from 'react';
import { useEscapeHandler } from '../ui/escape-stack.tsx';
import { useMediaQuery } from '../ui/use-media-query.ts';
import { useScrubSlider } from '../ui/use-scrub-slider.ts';
import styles from './TideCurve.module.css';
import type { TideExtreme } from './tide-extremes.ts';
import { formatTideHeight, formatTideMoment, type TideUnit } from './tide-formats.ts';
import { LABEL_TEXT, placeTideLabels, type TideLabel } from './tide-labels.ts';
import { type Box, type TidePlot, tidePlot } from './tide-plot.ts';
import type { TideCurvePoint } from './tide-sample.ts';
import { curveLabel, TIDE_WORDS } from './tide-words.ts';

interface TideCurveProps {
  points: readonly TideCurvePoint[];
  extremes: readonly TideExtreme[];
  start: number;
  end: number;
  now: number;
  unit: TideUnit;
  /** The width of the drawing, which is shown as wide as there is room. */
  width?: number;
  height?: number;
}

/** The predicted tide over some hours, read point by point under the pointer or by keys. */
export function TideCurve({
  points,
  extremes,
  start,
  end,
  now,
  unit,
  width = 348,
  height = 244,
}: TideCurveProps) {
  const drawing = useMemo(() => {
    const plot = tidePlot({ width, height }, { start, end }, points);
    if (!plot) return null;
    const labels = extremes.map(({ kind, time, heightMeters }) => ({
      kind,
      x: plot.xAt(time),
      y: plot.yAt(heightMeters),
      value: `${kind === 'high' ? 'H' : 'L'} ${formatTideHeight(heightMeters, unit)}`,
      time: formatTideMoment(time, now),
    }));
    return { plot, labels, places: placeTideLabels(labels, plot.area), path: pathOf(points, plot) };
  }, [points, extremes, start, end, now, unit, width, height]);
  const describe = (index: number) => {
    const point = points[index];
    return point
      ? `${formatTideMoment(point.time, now)}, ${formatTideHeight(point.heightMeters, unit)}`
      : '';
  };
  const { index, clear, trackProps } = useScrubSlider({ count: points.length, describe });
  useEscapeHandler(index !== null, clear);
  const canHover = !useMediaQuery('(hover: none)');
  if (!drawing) return null;

  const { plot, labels, places, path } = drawing;
  const read = index === null ? undefined : points[index];
  // A slider always has a value: until a time is read, it is the present.
  const value =
    index ??
    Math.max(
      0,
      points.findLastIndex(({ time }) => time <= now),
    );
  const slider = { ...trackProps, 'aria-valuenow': value, 'aria-valuetext': describe(value) };
  return (
    <figure className={styles.curve}>
      {places.some(Boolean) && (
        <figcaption className={styles.eyebrow}>{TIDE_WORDS.curveEyebrow}</figcaption>
      )}
      <svg
        className={styles.drawing}
        viewBox={`0 0 ${width} ${height}`}
        aria-label={curveLabel(extremes, unit, now)}
        {...slider}
      >
        {now >= start && now <= end && <Upright plot={plot} time={now} className={styles.now} />}
        <path className={styles.line} d={path} />
        {labels.map(({ x, y }) => (
          <circle key={x} className={styles.dot} cx={x} cy={y} r={2.5} />
        ))}
        {places.map((box, at) => box && <Label key={box.x} box={box} label={labels[at]!} />)}
        {read && (
          <>
            <Upright plot={plot} time={read.time} className={styles.read} />
            <circle
              className={styles.dot}
              cx={plot.xAt(read.time)}
              cy={plot.yAt(read.heightMeters)}
              r={4}
            />
          </>
        )}
      </svg>
      <p className={styles.readout} data-hint={index === null || undefined}>
        {index === null ? (canHover ? TIDE_WORDS.scrubHint : TIDE_WORDS.tapHint) : describe(index)}
      </p>
    </figure>
  );
}

function Upright({ plot, time, className }: { plot: TidePlot; time: number; className?: string }) {
  const x = plot.xAt(time);
  return (
    <line
      className={className}
      x1={x}
      x2={x}
      y1={plot.area.y}
      y2={plot.area.y + plot.area.height}
    />
  );
}

function Label({ box, label }: { box: Box; label: TideLabel }) {
  const { value, time } = LABEL_TEXT;
  const middle = box.x + box.width / 2;
  return (
    <>
      <rect
        className={styles.card}
        x={box.x - 3}
        y={box.y - 2}
        width={box.width + 6}
        height={box.height + 4}
        rx={3}
      />
      <text
        className={styles.value}
        x={middle}
        y={box.y + value.fontSize}
        fontSize={value.fontSize}
      >
        {label.value}
      </text>
      <text
        className={styles.time}
        x={middle}
        y={box.y + value.lineHeight + time.fontSize}
        fontSize={time.fontSize}
      >
        {label.time}
      </text>
    </>
  );
}

const pathOf = (points: readonly TideCurvePoint[], plot: TidePlot): string =>
  points
    .map(({ time, heightMeters }, index) => {
      const place = `${plot.xAt(time).toFixed(2)} ${plot.yAt(heightMeters).toFixed(2)}`;
      return `${index === 0 ? 'M' : 'L'}${place}`;
    })
    .join('');
