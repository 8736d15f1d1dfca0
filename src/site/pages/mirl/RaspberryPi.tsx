/*
 * Renders the Raspberry Pi requirements as a numbered list inside a page section, taking the steps
 * from the table and keeping only the framing paragraphs here.
 */
import { CommandBlock } from '../common/CommandBlock.tsx';
import { PageSection } from '../common/SitePage.tsx';
import { PI_REQUIREMENTS } from './pi-requirements.ts';
import styles from './RaspberryPi.module.css';

/**
 * Step numbers come from the position in the table, and the opening paragraph speaks of “the first
 * two steps”, so reordering the table means rereading this text. Names serve as React keys and
 * must differ. A step without a command or closing note simply leaves that part out.
 */
export const RaspberryPiSection = () => (
  <PageSection
    id="raspberry-pi"
    eyebrow="On a Raspberry Pi"
    heading="What has to be true before it will start"
  >
    <p>
      The ARM build is for one kind of machine: a Raspberry Pi with 64-bit Raspberry Pi OS. This is
      what the owner of a Pi 4 or Pi 5 needs. The first two steps are here because their failure
      looks like a broken download.
    </p>
    <ol className={styles.steps}>
      {PI_REQUIREMENTS.map(({ name, blurb, command, after }, at) => (
        <li key={name}>
          <h3>
            <span>{at + 1}</span> {name}
          </h3>
          <p>{blurb}</p>
          {command && <CommandBlock label={`step ${at + 1}, ${name}`}>{command}</CommandBlock>}
          {after && <p>{after}</p>}
        </li>
      ))}
    </ol>
    <p>
      None of this changes what the client is. A Pi at the chart table is still a desk that knows
      where the boat is only when the boat’s own instruments say so, and the plan on it is still
      checked against the official chart aboard.
    </p>
  </PageSection>
);
