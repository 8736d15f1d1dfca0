export const LEAVING_WORDS = {
  title: 'Leave the chart?',
  stay: 'STAY',
  leave: 'LEAVE',
} as const;

/** What ends, or stands still, when the chart is left. */
export interface Standing {
  /** Alarms that nobody has answered. */
  alarms: number;
  /** Somebody relies on the collision alarms. */
  isWatched: boolean;
  isOverboard: boolean;
  isNavigating: boolean;
  isRecording: boolean;
  isTyping: boolean;
}

/** Whether a computer that falls asleep would end some of it, too. */
export const endsAsleep = ({ isWatched, isOverboard, isNavigating, isRecording }: Standing) =>
  isWatched || isOverboard || isNavigating || isRecording;

/** What the user gives up by leaving now, the gravest first; nothing when the chart may go. */
export function lossesByLeaving(standing: Standing): string[] {
  const { alarms, isWatched, isOverboard, isNavigating, isRecording, isTyping } = standing;
  const alarm = alarms === 1 ? 'An alarm is' : `${alarms} alarms are`;
  return [
    isOverboard && 'The way back to who fell overboard is on the chart only.',
    alarms > 0 && `${alarm} unanswered. Away from the chart, nothing sounds.`,
    alarms === 0 && isWatched && 'Collision alarms are off until you are back.',
    isNavigating && 'Navigation stands still. It goes on if you are back within 30 minutes.',
    isRecording && 'The passage that is being recorded gets a gap.',
    isTyping && 'What you typed is not saved.',
  ].filter((loss) => loss !== false);
}
