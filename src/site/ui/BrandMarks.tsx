/** The brand's drawings take the colour of the text around them. */

const MARK = { width: 939, height: 1266 };
const WORD = { width: 430, height: 100 };

/** Two sails that leave a Z between them. */
export function LogoMark({ size = 32, className }: { size?: number; className?: string }) {
  return (
    <svg
      role="img"
      aria-label="ZAVO"
      viewBox={`0 0 ${MARK.width} ${MARK.height}`}
      width={Math.round((size * MARK.width) / MARK.height)}
      height={size}
      fill="currentColor"
      className={className}
    >
      <path d="M0 0h939Q640 420 0 742Z" />
      <path d="M939 1266H0Q299 846 939 524Z" />
    </svg>
  );
}

export function Wordmark({ height = 20, className }: { height?: number; className?: string }) {
  return (
    <svg
      role="img"
      aria-label="ZAVO"
      viewBox={`0 0 ${WORD.width} ${WORD.height}`}
      width={Math.round((height * WORD.width) / WORD.height)}
      height={height}
      fill="none"
      stroke="currentColor"
      strokeWidth="17"
      strokeMiterlimit="10"
      className={className}
    >
      <path d="M6 9.5h70L12 90.5h70M104 99l40-86 40 86M208 1l40 86 40-86" />
      <ellipse cx="368" cy="50" rx="50" ry="41.5" />
    </svg>
  );
}
