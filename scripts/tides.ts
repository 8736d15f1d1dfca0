import { tideStationScript } from '../services/backend/tide-stations.ts';

// Writes the tide stations as SQL, for a hosted database:
//
//     npm run --silent tides | psql "$DATABASE_URL" --single-transaction -v ON_ERROR_STOP=1

// The database's own words say why it stopped reading.
process.stdout.on('error', () => process.exit(1));
process.stdout.write(await tideStationScript());
