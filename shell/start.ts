import './surroundings';
import 'expo-router/entry';
