export const CHART_MENU_WORDS = {
  label: 'Chart',
  inspect: 'What is here?',
  drop: 'Drop a waypoint here',
  dropBlocked: (reason: string) => `Drop a waypoint here — ${reason}`,
  dropped: (position: string) => `Waypoint dropped at ${position}. It is in the waypoints panel.`,
  notSaved: (position: string, rejection: string) =>
    `Waypoint not saved at ${position}. ${rejection}.`,
  notSavedMark: (rejection: string) => `Not saved — ${rejection}`,
  signIn: 'sign in to save marks',
} as const;
