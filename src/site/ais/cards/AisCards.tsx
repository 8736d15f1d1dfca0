import type { ReactNode } from 'react';
import { type AisAid, type AisTarget, isPlaced } from '../../../instruments/ais/ais-target.ts';
import { aisDistressOf } from '../../../instruments/ais/distress-beacon.ts';
import { aisCategoryOf } from '../../../instruments/ais/vessel-category.ts';
import { cardClass } from '../../ui/Card.tsx';
import { classes } from '../../ui/classes.ts';
import { IconButton } from '../../ui/IconButton.tsx';
import {
  aisCogText,
  aisLatitudeText,
  aisLongitudeText,
  aisPositionText,
  aisSogText,
} from '../ais-formats.ts';
import {
  AIS_CARD_WORDS,
  AIS_NOTES,
  ATON_CARD_WORDS,
  aisAgeLine,
  aisTargetTitle,
  atonTag,
  DISTRESS_DEVICE_WORDS,
  offPositionAnswer,
  UNNAMED_AID,
} from '../ais-words.ts';
import {
  AIS_CATEGORY_WORDS,
  aisAidTypeWord,
  aisShipTypeWord,
  aisStatusWord,
} from '../report-words.ts';
import { AisAtonGlyph, AisDistressGlyph, AisVesselGlyph } from '../vessels/AisGlyphs.tsx';
import { aisFormOf } from '../vessels/ais-mark.ts';
import styles from './AisCards.module.css';

/** What a vessel or a distress beacon has told of itself. */
export function AisTargetCard({ target, onDismiss }: { target: AisTarget; onDismiss(): void }) {
  const { mmsi, callSign, vesselClass, accuracyFlag } = target;
  const distress = aisDistressOf(target);
  const category = aisCategoryOf(target.shipType);
  const status = aisStatusWord(target.navigationalStatus);
  const words = AIS_CARD_WORDS;
  return (
    <div
      className={classes(cardClass(), styles.card, 'mirl-chrome-interactive')}
      data-stale={target.staleness === 'stale'}
      data-ais-category={distress ? undefined : category}
      data-distress={distress?.mode}
    >
      <Heading
        glyph={
          distress ? (
            <AisDistressGlyph mode={distress.mode} />
          ) : (
            <AisVesselGlyph form={aisFormOf(vesselClass)} category={category} />
          )
        }
        title={aisTargetTitle(target)}
        type={
          distress
            ? DISTRESS_DEVICE_WORDS[distress.device]
            : (aisShipTypeWord(target.shipType) ?? AIS_CATEGORY_WORDS[category])
        }
        onDismiss={onDismiss}
      />
      {distress?.mode === 'test' && <p>{AIS_NOTES.distressTest}</p>}
      {distress?.mode === 'active' && (
        <>
          <p className={styles.alarm}>{AIS_NOTES.distress}</p>
          <p>{AIS_NOTES.notAlerted}</p>
        </>
      )}
      <p className={styles.age}>{aisAgeLine(target)}</p>
      <dl className={styles.readouts}>
        <div>
          <dt>SOG</dt>
          <dd>{aisSogText(target.sogKnots)}</dd>
        </div>
        <div>
          <dt>COG</dt>
          <dd>{aisCogText(target.cogDegreesTrue)}</dd>
        </div>
      </dl>
      <dl className={styles.rows}>
        <Row label={words.mmsi}>{mmsi}</Row>
        {callSign && <Row label={words.callSign}>{callSign}</Row>}
        <Row label={words.transponder}>{words.transponders[vesselClass]}</Row>
        {status && <Row label={words.status}>{status}</Row>}
        {isPlaced(target) ? (
          <PositionRows label={words.position} place={target} isExact={accuracyFlag} />
        ) : (
          <Row label={words.position}>{words.noPosition}</Row>
        )}
      </dl>
      <p className={styles.note}>{AIS_NOTES.selfReport}</p>
    </div>
  );
}

/** What is broadcast of an aid to navigation. */
export function AisAtonCard({ aid, onDismiss }: { aid: AisAid; onDismiss(): void }) {
  const type = aisAidTypeWord(aid.aidType);
  const words = ATON_CARD_WORDS;
  return (
    <div
      className={classes(cardClass(), styles.card, 'mirl-chrome-interactive')}
      data-stale={aid.staleness === 'stale'}
    >
      <Heading
        glyph={<AisAtonGlyph />}
        title={aid.name ?? UNNAMED_AID}
        type={atonTag({ ...aid, name: null })}
        onDismiss={onDismiss}
      />
      <p className={styles.rule}>{AIS_NOTES.aton}</p>
      <p className={styles.age}>{aisAgeLine(aid)}</p>
      <dl className={styles.rows}>
        {type && <Row label={words.type}>{type}</Row>}
        <Row label={words.virtual}>{aid.virtual ? words.isVirtual : words.isPhysical}</Row>
        <Row label={words.offPosition}>{offPositionAnswer(aid.offPosition)}</Row>
        <Row label={AIS_CARD_WORDS.mmsi}>{aid.mmsi}</Row>
        <PositionRows label={words.position} place={aid} isExact={aid.accuracyFlag} />
      </dl>
    </div>
  );
}

function Heading({
  glyph,
  title,
  type,
  onDismiss,
}: {
  glyph: ReactNode;
  title: string;
  type: string;
  onDismiss(): void;
}) {
  return (
    <header className={styles.head}>
      {glyph}
      <div>
        <h2>{title}</h2>
        <p className={styles.type}>{type}</p>
      </div>
      <IconButton
        icon="xmark"
        size={16}
        className={styles.dismiss}
        label={AIS_CARD_WORDS.dismiss}
        onClick={onDismiss}
      />
    </header>
  );
}

const Row = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
);

function PositionRows({
  label,
  place: { latitude, longitude },
  isExact,
}: {
  label: string;
  place: { latitude: number; longitude: number };
  isExact: boolean;
}) {
  const { flag, flags } = AIS_CARD_WORDS;
  return (
    <>
      <Row label={label}>
        <span className="mirl-hidden">{aisPositionText(latitude, longitude)}</span>
        <span aria-hidden="true">{aisLatitudeText(latitude)}</span>
        <span aria-hidden="true">{aisLongitudeText(longitude)}</span>
      </Row>
      <Row label={flag}>{isExact ? flags.high : flags.low}</Row>
    </>
  );
}
