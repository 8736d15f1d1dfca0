export const ACKNOWLEDGEMENT_WORDS = {
  title: 'Before you open the chart',
  sections: [
    {
      heading: 'What that means in practice',
      text: 'Carry and use official paper or ECDIS charts as your primary means of navigation. DUDAriva is a second opinion, not the one you navigate on, and nothing here relieves you of the obligation to keep a proper lookout and to navigate prudently.',
    },
    {
      heading: 'Absence of data is not clear water',
      text: 'A blank area of chart means **uncharted**, never safe. Hazards exist that are not shown, surveys vary enormously in age and quality, and depths change. If something is not drawn, that is not evidence it is not there.',
    },
    {
      heading: 'Currency',
      text: 'Chart data is only as current as the last edition and update we have ingested from the issuing hydrographic office. Notices to Mariners are not applied automatically. The chart shows you which cells it is drawing and how old they are — check it.',
    },
    {
      heading: 'Alerts observe, they do not advise',
      text: 'Depth and hazard alerts state what the data says relative to the settings you chose. They are not a verdict that a course is safe, and no alert firing is not an all-clear.',
    },
  ],
  intro:
    'DUDAriva shows official chart data for **situational awareness only**. It is not an ECDIS, it is not SOLAS-compliant, and it must not be used for primary navigation.',
  couldNotCheck:
    'We could not check whether you have acknowledged this before, so we are asking again. If you have already done so, confirming again changes nothing except the date on record.',
  confirm: 'I understand — continue',
  recording: 'Recording…',
  signOut: 'Not now — sign out',
} as const;
