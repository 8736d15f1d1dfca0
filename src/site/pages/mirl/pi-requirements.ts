/** What a Raspberry Pi needs before the desktop application starts on it. */
export interface PiRequirement {
  /**
   * Does three jobs on the page: heading, React key and part of the command block's label, as in
   * “step 1, A 64-bit system”. Two rows with the same name would clash as keys.
   */
  name: string;
  /**
   * Plain text set in a single paragraph, so markup would show as typed and line breaks would
   * collapse into spaces.
   */
  blurb: string;
  /** Shell lines, shown and copied just as they stand. */
  command?: string;
  /**
   * Follows the command where there is one, and otherwise comes straight after the blurb, as in
   * the step on replacing an older copy. Left out, it adds no paragraph.
   */
  after?: string;
}

/**
 * Decides whether the NMEA 2000 row closes the list: nine steps with it, eight without. The wider
 * type keeps the compiler from treating the value as the literal true, so both branches of the
 * choice stay valid when it is switched. It must be declared before the list, which reads it while
 * the module loads.
 */
export const NMEA_2000_RELEASED: boolean = true;

/**
 * Added to the end of step 4's closing note. Step 5 tells the reader to look for the same two menu
 * entries, Add and Remove, by name, so a renamed entry has to be changed in both places. Like the
 * flag, it has to be declared before the list that uses it.
 */
const ADD_TO_APPLICATIONS_NOTE =
  'Started this way the app has no place in the menu, and its window shows a generic icon. “File › Add DUDAriva to Applications” puts it in the menu (on Raspberry Pi OS under Accessories), and the window shows the app’s own icon from the next time it opens. “Remove DUDAriva from Applications”, in the same menu, undoes it.';

/**
 * Held outside the list so that the flag can leave it out, and placed last so that its absence
 * doesn't shift any step number. The order of the commands matters: Linux refuses a new bit rate
 * or mode on a CAN interface that is up, so it is taken down first, set, and brought up again. The
 * closing note tells the reader to change the end of “the second line”, so the mode has to stay at
 * the end of that line. The bit rate is written in the blurb, the command and the note, and must
 * be the same in all of them.
 */
export const PI_NMEA_2000_ROW: PiRequirement = {
  name: "The boat's NMEA 2000 network, if the Pi has a CAN interface",
  blurb:
    'In the Linux build only, the app can take the boat’s position, and the vessels that an AIS receiver hears, from the NMEA 2000 backbone. It needs a CAN interface that Raspberry Pi OS already has: a CAN board on the Pi, or a USB adapter that the system lists as one. Choose it under “POSITION FEED” as “THE BOAT’S NMEA 2000 NETWORK”. The app only listens: it sends nothing, claims no address, and doesn’t set the interface up. That is yours to do, at 250 000 bits a second, in one of two modes. In normal mode the interface’s chip acknowledges what it hears, as every device on the backbone does. Choose listen-only when another device besides the instrument that sends the position is powered on the backbone, such as a chartplotter or a display: then nothing on the Pi can send at all. Where that instrument would be the only other device, stay in normal mode, because a device that nobody acknowledges sends the same frame again and again, and nothing after it. NMEA 2000 has no sign-in: anything else on the network can send a position in place of your instruments, or report a vessel that isn’t there, and the app can’t tell them apart. This has been tested only on recorded traffic, not on a real boat’s backbone, and not yet on a Pi.',
  command: [
    'sudo ip link set can0 down',
    'sudo ip link set can0 type can bitrate 250000 listen-only on',
    'sudo ip link set can0 up',
  ].join('\n'),
  after:
    '“can0” is the usual name; “ip link” shows your board’s own. For normal mode, end the second line with “listen-only off”. Set like this it lasts until the Pi restarts; the instructions of the board or adapter say how to make it permanent. “ip -details link show can0” prints what it is set to: “bitrate 250000”, and “LISTEN-ONLY” among its modes when it is. The app says the same under “POSITION FEED”, and says so when the bit rate is not 250 000. It reads the interface through “python3”, which Raspberry Pi OS includes.',
};

/**
 * Order is part of the text: step 3 refers to step 2, step 4 to “the next step”, and step 5 sends
 * the reader back to step 4, so a row put in among them means renumbering the prose. In step 4's
 * command the count hides the error of ls, so no file counts as 0; the other branch runs ls again
 * with its error showing, which is the “No such file or directory” that the note explains. With
 * two files the pattern would start the first and hand it the second as an argument, hence the
 * test for exactly one.
 */
export const PI_REQUIREMENTS: readonly PiRequirement[] = [
  {
    name: 'A 64-bit system',
    blurb:
      'The Pi 4 and the Pi 5 are 64-bit machines, but Raspberry Pi OS is still published as a 32-bit image too, and that download lists every model. Our build is arm64. There is no 32-bit build, and nothing falls back to one.',
    command: 'uname -m',
    after:
      '“aarch64” is the system that the app runs on. “armv7l” is the 32-bit one: nothing on this page will start until the card is written again with a 64-bit image, and a second download won’t help.',
  },
  {
    name: 'FUSE, version 2',
    blurb:
      'An AppImage mounts itself through FUSE to run, and it wants version 2; version 3 doesn’t do. The Raspberry Pi OS desktop image of 15 September 2026 carries both, so there the command changes nothing and says so. It is for any card without it, which is what to assume of Lite. There the app ends with “dlopen(): error loading libfuse.so.2”, which reads like a damaged download and is none.',
    command: ['sudo apt update', 'sudo apt install -y libfuse2t64'].join('\n'),
    after:
      'So the package is called on current Raspberry Pi OS, which is Debian 13, trixie. On Raspberry Pi OS Legacy (Debian 12, bookworm) the same library is “libfuse2”, without the ending. “cat /etc/os-release” tells which of the two you have; it names Debian and not Raspberry Pi OS, so look for trixie or bookworm.',
  },
  {
    name: 'The desktop libraries, if you run Lite',
    blurb:
      'Raspberry Pi OS Lite has no desktop, so the libraries that the app draws and sounds through aren’t on the card. The plain desktop image has all four and needs none of this. You don’t need the larger image that Raspberry Pi call Full, which is the same system with more applications.',
    command: 'sudo apt install -y libgtk-3-0t64 libnss3 libasound2t64 libgbm1',
    after:
      'The names changed as in step 2: on the Legacy image the first and the third are “libgtk-3-0” and “libasound2”. “libnss3” and “libgbm1” are the same on both.',
  },
  {
    name: 'Then mark it executable',
    blurb:
      'An AppImage isn’t installed or unpacked. It runs from wherever you saved it and stays one file, so it needs a place to live, not room to grow. A card with nothing spare on it brings puzzling failures of its own.',
    command: [
      'cd ~/Downloads',
      'if [ "$(ls DUDAriva-*-arm64.AppImage 2>/dev/null | wc -l)" -eq 1 ]; then',
      '  chmod +x DUDAriva-*-arm64.AppImage',
      '  ./DUDAriva-*-arm64.AppImage',
      'else',
      '  echo "Not exactly one DUDAriva file in Downloads:"',
      '  ls DUDAriva-*-arm64.AppImage',
      'fi',
    ].join('\n'),
    after: `A new terminal starts in your home folder, and the browser saved the file to Downloads: hence the first line. The star stands for the version in the file’s name. The app starts only when there is just one such file, because with two the first by name would start, which needn’t be the newer one. Otherwise nothing starts, and you see what was found. Two names mean the next step; “No such file or directory” means that the file was saved elsewhere. Once it is executable, a double-click in the file manager starts it as well (choose “Execute” if it asks). In the terminal the app prints a few lines that look like errors, “libva error” and “vaInitialize failed” among them. That is its browser engine looking for a video decoder, and has nothing to do with the chart. ${ADD_TO_APPLICATIONS_NOTE}`,
  },
  {
    name: 'Replacing an older copy',
    blurb:
      'A copy whose Help menu says “Updates unavailable” never updates itself. Replace it by hand, once. The browser saves the new download beside the old file and not over it, so there are two in Downloads: close the app, delete the old file, keep the new one, and run step 4 again. In the new copy, “Help › Check for Updates…” should then say “Up to date”.',
    after:
      'Delete the old file before you read the File menu. While it is there, an entry in Applications that opens it counts as the app being there, so the menu offers Remove although the entry starts the old copy. With the file gone, open the File menu of the copy you just started. If it offers “Add DUDAriva to Applications”, choose it; if it offers “Remove DUDAriva from Applications”, the entry opens this copy already. A shortcut on the Desktop works the same way.',
  },
  {
    name: 'Memory — no minimum published',
    blurb:
      'The app runs in a whole browser engine, and the chart has well over a thousand style layers to settle before it draws anything. What that needs was looked at on just one board, a Pi 4 with 4 GB. One board says nothing about a smaller one, so there is no minimum here. An invented one would be worth less than the gap.',
    command: 'free -h',
    after: 'That shows what your board has, not what is enough.',
  },
  {
    name: 'And the chart itself has been run on one board',
    blurb:
      'On one board on two days: a Pi 4 with 4 GB, from the 64-bit desktop image of 15 September 2026. Both times it drew the chart. The open question was whether the browser engine would get real WebGL out of the Pi’s V3D driver, or draw in software. It got the driver, and the GPU drew the chart. How it felt to use, we don’t say. A Pi 5 has a different GPU, VideoCore VII, and has not been tried at all. We recommend neither board, and promise no frame rate on either.',
    after:
      'On that board “View › Toggle Full Screen” (F11) filled the screen and hid the taskbar and the menu bar, and the menu did not come back with the pointer at the top edge. F11 again is the way out.',
  },
  {
    name: 'A GPS, on that board',
    blurb:
      'On that board the chart also showed the boat from her own GPS. On the first day the GPS reached the app over the network, because the build of that day could not read it over USB. The build on this page read the same GPS plugged straight in, chosen under “POSITION FEED” as “A DEVICE PLUGGED IN HERE”, at the receiver’s own line speed. Position, speed and course over ground appeared, and when the GPS was unplugged and plugged in again, the boat came back by itself. Nothing had to be changed in Raspberry Pi OS: the user that it creates at first boot could already open the device.',
  },
  ...(NMEA_2000_RELEASED ? [PI_NMEA_2000_ROW] : []),
];
