/*
 * Draws four explanatory figures as SVG: chart quality, widgets, the interface and the platforms
 * under one account. Each asks useNarrowDrawing which layout applies and then picks its height and
 * the offsets of its parts, so most shapes are written once and merely moved. The scanned cells,
 * the grid and the tide curve are computed once at module load. Each title puts the drawing into
 * words, including what it leaves out, so a change to the shapes has to be checked against it.
 */
import { Caption, Drawing, Label, LINES, useNarrowDrawing } from '../common/Drawing.tsx';

/**
 * Used only for rounding to cell corners. The grid below and the squares drawn in
 * ChartQualityFigure spell out 14 themselves, so a new size must be entered there too.
 */
const CELL = 14;

/** A coast as a scan has it: every cell that it touches is filled whole. */
const SCANNED_CELLS = [
  ...new Set(
    Array.from({ length: 81 }, (_, i) => {
      // Runs from 0 to 1 in 80 equal steps, both ends included.
      const t = i * 0.0125;
      // Goes from 18 to 226, or 2.6 a step. That is well below the cell width, so no column is
      // skipped.
      const x = 18 + 208 * t;
      // Two sine waves make the coast uneven, and y moves by less than 4 a step. At t = 0 the
      // point 18, 96 rounds down to the corner "14 84", and the next sample gives the same text.
      // The Set keeps one of them, which works because they are strings; arrays would all count as
      // different.
      const y = 96 - 30 * Math.sin(1.6 * Math.PI * t) + 14 * Math.sin(3.1 * Math.PI * t);
      return `${Math.floor(x / CELL) * CELL} ${Math.floor(y / CELL) * CELL}`;
    }),
  ),
];
/**
 * Eighteen upright lines from x = 14 to 252 and ten level ones from y = 18 to 144, joined into one
 * path so that a single element draws them.
 */
const GRID = [
  ...Array.from({ length: 18 }, (_, i) => `M${14 + 14 * i} 18V144`),
  ...Array.from({ length: 10 }, (_, i) => `M14 ${18 + 14 * i}H252`),
].join('');
/**
 * The order carries meaning: a tier's position sets how many marks it gets, from one for SIMPLE to
 * four for ALL. Each further mark is also stronger, with opacities 0.4, 0.6, 0.8 and 1.
 */
const TIERS = ['SIMPLE', 'MEDIUM', 'HIGH', 'ALL'];

/**
 * Wide, the two coasts stand side by side with an upright dashed line between them; narrow, they
 * are stacked and the line lies level at y = 184. The tiers move below in both cases, 120 apart in
 * a row of their own or 70 apart under their heading. Moving one group in the narrow layout means
 * checking the offsets of those below it and the height of 446.
 */
export function ChartQualityFigure() {
  const isNarrow = useNarrowDrawing();
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 446 : 250}
      id="chart-quality-figure-title"
      title="The same stretch of coast, drawn twice: as a scanned chart, a stair of square cells; and as the app draws it, a smooth line with four objects on it that can each be tapped and asked. Below, the four levels of detail as more and more marks. There is no vessel, depth or distance, and no level is called safer than another: they change how much is on the screen, not what is true."
    >
      <g transform={`translate(${isNarrow ? 14 : 20} 22)`}>
        <Label x={0} y={0} look="quiet">
          SCANNED
        </Label>
        <path d={GRID} className={LINES.faint} strokeWidth={0.5} />
        <path
          d={SCANNED_CELLS.map((corner) => `M${corner}h14v14h-14Z`).join('')}
          className={LINES.dot}
          opacity={0.5}
        />
      </g>
      <path
        d={isNarrow ? 'M20 184H280' : 'M320 30V170'}
        strokeDasharray="4 5"
        className={LINES.faint}
      />
      <g transform={isNarrow ? 'translate(24 210)' : 'translate(360 22)'}>
        <Label x={0} y={0}>
          DUDARIVA
        </Label>
        <path
          d="M 18 96 C 52 60, 84 118, 122 92 S 186 42, 226 78"
          strokeWidth={2.5}
          className={LINES.accent}
        />
        {[
          [52, 82],
          [104, 100],
          [158, 70],
          [206, 84],
        ].map(([x, y]) => (
          <circle key={x} cx={x} cy={y} r={4.5} className={`${LINES.plain} ${LINES.ground}`} />
        ))}
        <Label x={0} y={150} look="quiet">
          EVERY OBJECT TAPPABLE
        </Label>
      </g>
      <g transform={isNarrow ? 'translate(14 384)' : 'translate(20 200)'}>
        <Label x={0} y={10} look="quiet">
          HOW MUCH IS DRAWN
        </Label>
        {TIERS.map((tier, at) => (
          <g
            key={tier}
            transform={isNarrow ? `translate(${70 * at} 24)` : `translate(${150 + 120 * at} 0)`}
          >
            {TIERS.slice(0, at + 1).map((mark, k) => (
              <rect
                key={mark}
                x={7 * k}
                width={4}
                height={10}
                opacity={0.4 + 0.2 * k}
                className={LINES.dot}
              />
            ))}
            <Label x={0} y={28}>
              {tier}
            </Label>
          </g>
        ))}
      </g>
    </Drawing>
  );
}

/**
 * One element used for both phones. It has no position of its own, so the group around it must
 * place it.
 */
const PHONE = <rect width={130} height={172} rx={16} className={LINES.plain} />;
const TIDE_CURVE = Array.from({ length: 27 }, (_, i) => {
  // Runs from 0 to 1 over 27 points.
  const d = i / 26;
  // SVG counts y downwards, so subtracting the sine makes the curve rise first. It starts at "26.0
  // 144.0" and ends at "104.0 154.5". Joining with L leaves the leading M to the figure, which
  // adds it when it draws the path.
  return `${(26 + 78 * d).toFixed(1)} ${(144 - 13 * Math.sin(1.7 * Math.PI * d)).toFixed(1)}`;
}).join('L');

/**
 * The phones keep the same height on the page in both layouts, and only their x changes. The list
 * of activities stands between them when wide, and below them in two columns when narrow:
 * NAVIGATING, at position 3, then goes to 146, 40 instead of 0, 80. The home screen tiles take
 * both coordinates as their key, since each x occurs twice.
 */
export function WidgetsFigure() {
  const isNarrow = useNarrowDrawing();
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 326 : 250}
      id="widgets-figure-title"
      title="Two phone screens. On the lock screen stands a live card, as the app shows while it records, watches an anchor, keeps a person overboard or navigates. On the home screen one tile among ordinary apps is a tide widget for a saved place, a curve without values. This is for iPhone and iPad only: widgets, live cards and the anchor alarm are not things a browser can be made to do. There is no vessel, and no time, height, depth or bearing."
    >
      <g transform={`translate(${isNarrow ? 12 : 96} 26)`}>
        <Label x={0} y={-8}>
          LOCK SCREEN
        </Label>
        {PHONE}
        <rect x={12} y={92} width={106} height={44} rx={9} className={LINES.accent} />
        <circle cx={25} cy={106} r={4} className={LINES.dot} />
        <Label x={35} y={110}>
          ANCHOR
        </Label>
        <path d="M22 120h72M22 128h48" strokeWidth={3} className={LINES.faint} />
      </g>
      <g transform={isNarrow ? 'translate(12 224)' : 'translate(268 60)'}>
        <Label x={0} y={0} look="quiet">
          WHILE IT IS
        </Label>
        {['RECORDING', 'ANCHOR', 'MOB', 'NAVIGATING'].map((what, at) => (
          <g
            key={what}
            transform={
              isNarrow
                ? `translate(${146 * (at % 2)} ${20 * (Math.floor(at / 2) + 1)})`
                : `translate(0 ${20 * (at + 1)})`
            }
          >
            <path d="M0-4h8" strokeWidth={2} className={LINES.accent} />
            <Label x={16} y={0}>
              {what}
            </Label>
          </g>
        ))}
      </g>
      <g transform={`translate(${isNarrow ? 158 : 414} 26)`}>
        <Label x={0} y={-8}>
          HOME SCREEN
        </Label>
        {PHONE}
        {[
          [16, 18],
          [74, 18],
          [16, 60],
          [74, 60],
        ].map(([x, y]) => (
          <rect
            key={`${x} ${y}`}
            x={x}
            y={y}
            width={38}
            height={30}
            rx={7}
            className={LINES.faint}
          />
        ))}
        <rect x={16} y={104} width={98} height={52} rx={10} className={LINES.accent} />
        <Label x={24} y={119}>
          TIDE
        </Label>
        <path d={`M${TIDE_CURVE}`} strokeWidth={2} className={LINES.accent} />
      </g>
      <Caption
        isNarrow={isNarrow}
        y={isNarrow ? 296 : 232}
        lines={['IPHONE AND IPAD ONLY — NOT SOMETHING', 'A BROWSER CAN BE MADE TO DO']}
      />
    </Drawing>
  );
}

/**
 * Shared by both views of the chart, so that they are the same size and only the contents differ.
 */
const PANE = <rect width={210} height={116} rx={7} className={LINES.plain} />;

/**
 * The first pane has panels at x = 8 and 164, each 38 wide, which leaves 8 free at either edge of
 * the 210 wide pane; its coast runs only in the gap between them. In the second pane the coast
 * stretches from 26 to 204. The three objects below carry two x values, one for each layout, and
 * WRECK alone gets the accent, as the one that answers.
 */
export function InterfaceFigure() {
  const isNarrow = useNarrowDrawing();
  return (
    <Drawing
      isNarrow={isNarrow}
      height={isNarrow ? 482 : 250}
      id="interface-figure-title"
      title="The same chart twice: first with its panels at both sides, then, after a swipe, with the panels gone and the chart in the whole frame. Panels collapse; hazards do not. Below, a depth area, a buoy and a wreck, of which one is tapped and answers in rows of words. There is no vessel, there are no numbers, and nothing says that the water is clear or checked."
    >
      <g transform={`translate(${isNarrow ? 45 : 24} 26)`}>
        <Label x={0} y={-8}>
          EVERYTHING OUT
        </Label>
        {PANE}
        <path d="M 56 88 C 82 62, 104 96, 134 74" strokeWidth={2} className={LINES.accent} />
        {[8, 164].map((x) => (
          <rect key={x} x={x} y={10} width={38} height={96} rx={4} className={LINES.faint} />
        ))}
      </g>
      <g transform={isNarrow ? 'translate(119 172)' : 'translate(252 84)'}>
        <Label x={14} y={-10} look="quiet">
          SWIPE
        </Label>
        <path d="M4 0H62M55-6 62 0 55 6" className={LINES.accent} />
      </g>
      <g transform={isNarrow ? 'translate(45 206)' : 'translate(330 26)'}>
        <Label x={0} y={-8}>
          JUST THE CHART
        </Label>
        {PANE}
        <path
          d="M 26 88 C 68 54, 110 100, 152 68 S 196 44, 204 52"
          strokeWidth={2}
          className={LINES.accent}
        />
      </g>
      <Caption
        isNarrow={isNarrow}
        y={isNarrow ? 346 : 166}
        lines={['PANELS COLLAPSE — HAZARDS DO NOT']}
      />
      <g transform={isNarrow ? 'translate(12 366)' : 'translate(24 196)'}>
        <Label x={0} y={14} look="quiet">
          TAP AND ASK
        </Label>
        {(
          [
            [120, 8, 'DEPTH AREA'],
            [238, 118, 'BUOY'],
            [356, 190, 'WRECK'],
          ] as const
        ).map(([x, narrowX, what]) => (
          <g key={what} transform={isNarrow ? `translate(${narrowX} 36)` : `translate(${x} 10)`}>
            <circle r={5} className={what === 'WRECK' ? LINES.accent : LINES.plain} />
            <Label x={12} y={4}>
              {what}
            </Label>
          </g>
        ))}
        <g transform={isNarrow ? 'translate(3 56)' : 'translate(482 -6)'}>
          <rect width={112} height={34} rx={6} className={LINES.accent} />
          <path d="M10 12h82M10 22h56" strokeWidth={3} className={LINES.faint} />
          <Label x={0} y={48} look="quiet">
            IN PLAIN WORDS
          </Label>
        </g>
      </g>
    </Drawing>
  );
}

/**
 * The order decides the places: when narrow, the first three form the upper row and the last three
 * stand beneath them, so WEB is above DESKTOP. Entries without stands read as undefined and get no
 * foot.
 */
const CLIENTS = [
  { name: 'IPHONE', width: 30, height: 52 },
  { name: 'ANDROID PHONE', width: 30, height: 52 },
  { name: 'WEB', width: 66, height: 46 },
  { name: 'IPAD', width: 44, height: 56 },
  { name: 'ANDROID TABLET', width: 44, height: 56 },
  { name: 'DESKTOP', width: 74, height: 48, stands: true },
];

export function PlatformsFigure() {
  const isNarrow = useNarrowDrawing();
  // The centre of the account box and the start of the lines. It matches the middle of the
  // columns: 50 to 250 when narrow, 55 to 585 when wide.
  const middle = isNarrow ? 150 : 320;
  return (
    <Drawing
      id="platforms-figure-title"
      isNarrow={isNarrow}
      height={isNarrow ? 290 : 190}
      title="One account has lines to the outlines of six devices: an iPhone, an Android phone, a browser window, an iPad, an Android tablet and a desktop computer. All are drawn alike, since one account covers them all and each can be had today. The drawing shows the clients, not what data moves between them; there is no vessel, and there are no versions or counts."
    >
      {CLIENTS.map(({ name, width, height, stands }, at) => {
        // Position 5 lands at 50 + 100 * 2 = 250 when narrow and at 55 + 106 * 5 = 585 when wide.
        // Outlines are centred on this x, so their widths can differ freely.
        const x = isNarrow ? 50 + 100 * (at % 3) : 55 + 106 * at;
        // Only the lower narrow row is shifted. Its devices get a short line from 182 to 200,
        // starting below the upper label, while the first row is joined to the account box, whose
        // lower edge is at 61.
        const down = isNarrow && at > 2 ? 100 : 0;
        return (
          <g key={name}>
            {down === 0 && <path d={`M${middle} 61V82H${x}V100`} className={LINES.faint} />}
            {down > 0 && <path d={`M${x} 182V200`} className={LINES.faint} />}
            <g transform={`translate(0 ${down})`}>
              <rect
                x={x - width / 2}
                y={104}
                width={width}
                height={height}
                rx={6}
                className={LINES.plain}
              />
              {stands && <path d={`M${x - 14} 152h28`} strokeWidth={3} className={LINES.plain} />}
              <Label x={x} y={174} at="middle">
                {name}
              </Label>
            </g>
          </g>
        );
      })}
      <rect
        x={middle - 62}
        y={31}
        width={124}
        height={30}
        rx={15}
        className={`${LINES.accent} ${LINES.ground}`}
      />
      <Label x={middle} y={50} at="middle">
        ONE ACCOUNT
      </Label>
    </Drawing>
  );
}
